declare global {
  interface StoredValues {
    /** The records that the home page showed last, by path. */
    homeRecords: Record<string, { id: string }[]>;
    /** The change marker (see `lastChangeOf`) of each of these records when it was read, by path. */
    homeChanges: Record<string, string>;
  }
}
export {};
