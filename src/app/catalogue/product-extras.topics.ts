declare global {
  interface BusTopics {
    /** Null when the store hasn't counted. */
    'product:publishAnalyticsProductsCount': [count: number | null];
  }
}
export {};
