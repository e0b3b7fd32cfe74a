import type { PriceListEntry } from '../catalogue/price-list-entry';
import {
  type ScheduleChoices,
  type SubscribedProduct,
  createSubscriptionSchedule,
} from './subscription-line';

const subscription = { dailyDiscount: 5, weeklyDiscount: 10 };
const milk: SubscribedProduct = { id: 'milk', prodName: 'Milk', prodPrice: 62, subscription };
const eggs: SubscribedProduct = {
  ...milk,
  isPriceList: true,
  variantType: 'pieces',
  priceList: [{ weight: '6', price: 10, discountedPrice: 8 } as PriceListEntry],
  variantValue: '6',
};
const choices: ScheduleChoices = {
  type: 'daily',
  qtyPerDay: 2,
  count: 3,
  days: ['Monday', 'Friday'],
  dates: ['01'],
};

it.each<[string, SubscribedProduct, ScheduleChoices, number, number, number]>([
  ['daily', milk, choices, 3, 372, 353.4],
  ['weekly: each chosen day', milk, { ...choices, type: 'weekly' }, 6, 744, 669.6],
  ['monthly, without a discount', milk, { ...choices, type: 'monthly' }, 3, 372, 372],
  ['a pack with a discount of its own', eggs, choices, 3, 360, 288],
])(
  'calculates the number and the price of deliveries: %s',
  (_, product, chosen, deliveries, totalMrp, payable) => {
    const schedule = createSubscriptionSchedule(product, chosen);
    expect([schedule.totalDeliveries, schedule.totalMrp, schedule.amountPayable]).toEqual([
      deliveries,
      totalMrp,
      payable,
    ]);
  },
);
