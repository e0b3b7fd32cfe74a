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
  ['on its last evening', {}, '2026-03-10T23:59:00', true],
  ['the day after', {}, '2026-03-11T00:00:00', false],
  ['used up', { usage: 5 }, '2026-03-01', false],
  [
    'that is for others',
    { specificUsers: { isAllowed: true, users: others } },
    '2026-03-01',
    false,
  ],
  [
    'once it is for everybody',
    { specificUsers: { isAllowed: false, users: others } },
    '2026-03-01',
    true,
  ],
  [
    'that is for this customer',
    { specificUsers: { isAllowed: true, users: [{ id: 'meera' }] } },
    '2026-03-01',
    true,
  ],
])('offers a coupon %s', (_case, changes, now, offered) => {
  expect(isCouponListed({ ...coupon, ...changes }, 'meera', new Date(now))).toBe(offered);
});
