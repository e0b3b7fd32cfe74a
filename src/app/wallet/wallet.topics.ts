import type { TopUp } from './wallet';

declare global {
  interface StoredValues {
    /** What a gateway has taken for a person's wallet without the store having answered yet, by the payment's id. */
    uncreditedTopUps: Record<string, TopUp>;
  }
}
