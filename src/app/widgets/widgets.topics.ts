declare global {
  interface StoredValues {
    /** The paths of what the home page was made of at the last start. */
    homeRecords: string[];
  }
}
export {};
