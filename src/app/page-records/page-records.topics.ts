declare global {
  interface StoredValues {
    /** The records that the home page was built from at the last start, by path. */
    homeRecords: Record<string, { id: string }[]>;
    /** What `lastChangeOf` returned for these records when they were read, by path. */
    homeChanges: Record<string, string>;
  }
}
export {};
