import type { Membership } from '../../../../../common/records.ts';
import type { Moment } from '../../../core/dates';
import type { OrderLine } from '../../../orders/order';
import type { FreeProductTier } from '../../../settings/store-settings';
import { freeLine, memberGain } from './discounts';

const benefits = { discount: 10, maxDiscount: 50, isDeliveryFree: true, deliveryFreeAmount: 300 };
const goods = { price: 1000, quantity: 1 } as OrderLine;
const plan = {
  price: 499,
  quantity: 1,
  orderType: 'membership',
  membershipSettings: { ...benefits, maxDiscount: 200 },
} as OrderLine;
const member: Membership<Moment> = { isMember: true, planConfig: benefits };

it.each<[string, OrderLine[], number, Membership<Moment> | undefined, number, boolean]>([
  ['a stranger', [goods], 1000, undefined, 0, false],
  ['a former member', [goods], 1000, { ...member, isMember: false }, 0, false],
  ['a member, up to the most', [goods], 1000, member, 50, true],
  ['a member with a small order', [goods], 299, member, 29.9, false],
  ['who buys a plan with goods, on the goods', [goods, plan], 1499, undefined, 100, true],
  ['who buys a plan alone', [plan], 499, undefined, 0, true],
  ['a member whose benefits are missing', [goods], 1000, { isMember: true } as never, 0, false],
])('takes off for %s', (_, lines, worth, membership, discount, isDeliveryFree) => {
  expect(memberGain(lines, worth, membership)).toEqual({ discount, isDeliveryFree });
});

it.each([
  ['nothing below every tier', [500, 1000], 499.99, undefined],
  ['the first tier that is reached', [500, 1000], 1200, 500],
  ['the better one when it stands first', [1000, 500], 1200, 1000],
])('gives away %s', (_, amounts, worth, expected) => {
  const tiers = amounts.map((orderAmount) => ({
    orderAmount,
    freeProduct: { name: String(orderAmount) },
  })) as FreeProductTier[];
  expect(freeLine(tiers, worth)?.name).toBe(expected?.toString());
});
