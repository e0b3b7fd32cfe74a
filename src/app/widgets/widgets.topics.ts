declare global {
  interface StoredValues {
    /** What the home page was made of at the last start, by path. */
    homeRecords: Record<string, { id: string }[]>;
  }
}
export {};
