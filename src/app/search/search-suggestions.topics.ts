export {};

declare global {
  interface StoredValues {
    /** Suggestions that were picked, and typed texts that found products; oldest first. */
    recentSearches: string[];
  }
}
