import type { TopUp } from './wallet';

declare global {
  interface StoredValues {
    /** Payments that a gateway took and the server hasn't recorded yet, by transaction id. */
    uncreditedTopUps: Record<string, TopUp>;
  }
}
