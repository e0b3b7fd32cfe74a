import { type CouponCode, isCouponListed } from './coupon-code';

const coupon: CouponCode = {
  name: 'TEA20',
  type: 'percentage',
  amount: 20,
  maxDiscount: 100,
  minOrderAmount: 0,
  qty: 5,
  perUser: 1,
  usage: 4,
  validUpto: '2026-03-10T09:30:00',
  createdAt: new Date(2026, 0, 1),
  notApplicableProducts: [],
};
const others = [{ id: 'rahul' }];

it.each<[string, Partial<CouponCode>, string, boolean]>([
  ['yes, on the evening of its last day', {}, '2026-03-10T23:59:00', true],
  ['no, on the day after', {}, '2026-03-11T00:00:00', false],
  ['no, if it is used up', { usage: 5 }, '2026-03-01', false],
  [
    'no, if it is only for other customers',
    { specificUsers: { isAllowed: true, users: others } },
    '2026-03-01',
    false,
  ],
  [
    'yes, if it is no longer limited to some customers',
    { specificUsers: { isAllowed: false, users: others } },
    '2026-03-01',
    true,
  ],
  [
    'yes, if it is only for this customer',
    { specificUsers: { isAllowed: true, users: [{ id: 'meera' }] } },
    '2026-03-01',
    true,
  ],
])('decides whether a customer sees a coupon: %s', (_case, changes, now, offered) => {
  expect(isCouponListed({ ...coupon, ...changes }, 'meera', new Date(now))).toBe(offered);
});
