declare global {
  interface StoredValues {
    /** What the home page was made of at the last start, by path. */
    homeRecords: Record<string, { id: string }[]>;
    /** The `lastChange` of each, where that was asked before the record. */
    homeChanges: Record<string, string>;
  }
}
export {};
