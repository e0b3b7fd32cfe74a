export {};

declare global {
  interface StoredValues {
    /** The names that were picked from the suggestions, oldest first. */
    recentSearches: string[];
  }
}
