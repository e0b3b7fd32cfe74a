import { expect, it } from 'vitest';
import { TEA, openTestStore } from '../test-store.ts';

it("doesn't let a customer use a coupon again after deleting their account and signing up again", async () => {
  const shop = await openTestStore();
  const validUpto = '2026-12-31T00:00:00Z';
  const terms = { name: 'TEN', amount: 10, maxDiscount: 50, qty: 9, perUser: 1, validUpto };
  await shop.db.set('features/coupons/codes/ten', terms);
  const products = [{ ...TEA, quantity: 1 }];
  const answers: unknown[] = [];
  for (const id of ['first', 'second', 'third']) {
    const { account } = await shop.accounts.withPhone('+919000000009');
    const tryCoupon = async () => {
      const checkout = { code: 'TEN', userId: account.uid, products };
      const answer = await shop.call('orders-verifyCouponCode', checkout, account.uid);
      answers.push(answer['problem'] ?? 'none');
    };
    // Customers can order as soon as they have signed in, even before their record exists.
    await tryCoupon();
    await shop.writeAs(account.uid, `users/${account.uid}`, { role: 'user' });
    await shop.settled();
    await tryCoupon();
    await shop.order(id, {
      userId: account.uid,
      products,
      ...(id === 'second' && { couponId: 'ten' }),
    });
    await shop.writeAs(account.uid, `block/${account.uid}`, { deleteData: true });
    await shop.settled();
  }
  expect(answers).toEqual(['none', 'none', 'none', 'none', 'already_used', 'already_used']);
});
