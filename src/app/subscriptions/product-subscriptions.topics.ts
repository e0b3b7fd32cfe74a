import type { SubscriptionLine, SubscriptionSchedule } from '../cart/subscription-line';

declare global {
  interface BusTopics {
    /** The staff have set up a subscription to a variant, for the order that they are making. */
    productVariantSubscribed: [line: SubscriptionLine];
  }
  interface StoredValues {
    /** The terms that were set up last, for the subscription's own checkout. */
    subData: SubscriptionSchedule;
  }
}
