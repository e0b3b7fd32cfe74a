import type { OrderLine } from '../orders/order';
import type {
  ProductSubscription,
  SubscriptionSchedule,
  SubscriptionSettings,
} from './product-subscription';

declare global {
  interface BusTopics {
    'product-subscriptions:getSettings': [];
    'product-subscriptions:publishSettings': [settings?: SubscriptionSettings];
    'product-subscriptions:saveSettings': [settings: Partial<SubscriptionSettings>];
    'product-subscriptions:saveSettingsSuccess': [];

    'product-subscriptions:getSubscriptionsOfUser': [];
    'product-subscriptions:publishSubscriptionsOfUser': [subscriptions: ProductSubscription[]];

    /** The staff have set up a subscription to a variant, for the order that they are making. */
    productVariantSubscribed: [line: OrderLine];

    // The staff; `index` is the subscription's place in the screen's list, and comes back.
    'product-subscriptions:getSubscriptions': [];
    'product-subscriptions:publishSubscriptions': [subscriptions: ProductSubscription[]];
    'product-subscriptions:toggleActive': [id: string, active: boolean, index: number];
    'product-subscriptions:toggleActiveSuccess': [index: number];
    'product-subscriptions:removeSub': [id: string, index: number];
    'product-subscriptions:removeSubSuccess': [index: number];
  }
  interface StoredValues {
    /** The terms that were set up last, for the subscription's own checkout. */
    subData: SubscriptionSchedule;
    subSettings: SubscriptionSettings;
  }
}
