export {};

declare global {
  interface StoredValues {
    /** The names that were picked from the suggestions, and the texts that were typed and found something, oldest first. */
    recentSearches: string[];
  }
}
