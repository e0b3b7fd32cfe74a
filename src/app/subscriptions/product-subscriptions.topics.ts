import type { SubscriptionLine, SubscriptionSchedule } from '../cart/subscription-line';

declare global {
  interface BusTopics {
    /** Staff have set up a subscription to a variant, for the order that they are creating. */
    productVariantSubscribed: [line: SubscriptionLine];
  }
  interface StoredValues {
    /** The subscription that was set up last, for its own checkout. */
    subData: SubscriptionSchedule;
  }
}
