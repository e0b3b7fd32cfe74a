import type { SubscriptionSchedule } from '../cart/subscription-plan';
import type { OrderLine } from '../orders/order';

declare global {
  interface BusTopics {
    /** The staff have set up a subscription to a variant, for the order that they are making. */
    productVariantSubscribed: [line: OrderLine];
  }
  interface StoredValues {
    /** The terms that were set up last, for the subscription's own checkout. */
    subData: SubscriptionSchedule;
  }
}
