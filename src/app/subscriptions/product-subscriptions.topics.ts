import type { SubscriptionSchedule } from '../cart/subscription-line';

declare global {
  interface StoredValues {
    /** The subscription that was set up last, for its own checkout. */
    subData: SubscriptionSchedule;
  }
}
