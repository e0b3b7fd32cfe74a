import { beforeEach, expect, it } from 'vitest';
import { runOnBehalfOf } from '../fair-turns.ts';
import { TEA, openTestStore, type TestStore } from '../test-store.ts';

const products = [{ ...TEA, quantity: 1 }];

let shop: TestStore;
beforeEach(async () => {
  shop = await openTestStore();
  const validUpto = '2026-12-31T00:00:00Z';
  const terms = { name: 'TEN', amount: 10, maxDiscount: 50, qty: 9, perUser: 1, validUpto };
  await shop.db.set('features/coupons/codes/ten', terms);
});

it("doesn't let a customer use a coupon again after deleting their account and signing up again", async () => {
  const answers: unknown[] = [];
  for (const id of ['first', 'second', 'third']) {
    const { account } = await shop.accounts.findOrCreateByPhone('+919000000009');
    const tryCoupon = async () => {
      const checkout = { code: 'TEN', userId: account.uid, products };
      const answer = await shop.call('orders-verifyCouponCode', checkout, account.uid);
      answers.push(answer['problem'] ?? 'none');
    };
    // Customers can order as soon as they have signed in, even before their record exists.
    await tryCoupon();
    await shop.writeAs(account.uid, `users/${account.uid}`, { role: 'user' });
    await shop.waitForTriggers();
    await tryCoupon();
    await shop.order(id, {
      userId: account.uid,
      products,
      ...(id === 'second' && { couponId: 'ten' }),
    });
    await shop.writeAs(account.uid, `block/${account.uid}`, { deleteData: true });
    await shop.waitForTriggers();
  }
  expect(answers).toEqual(['none', 'none', 'none', 'none', 'already_used', 'already_used']);
});

it("also remembers who has used a coupon if the deleted account didn't have a record yet", async () => {
  const orderWithCoupon = async (id: string) => {
    const { account } = await shop.accounts.findOrCreateByPhone('+919000000009');
    await shop.order(id, { userId: account.uid, products, couponId: 'ten' });
    await shop.accounts.delete(account.uid);
  };
  await orderWithCoupon('first');
  await expect(orderWithCoupon('second')).rejects.toThrow('already_used');
});

it("doesn't let a customer guess coupon codes all day", async () => {
  const verify = (code: string, uid = 'meera') =>
    runOnBehalfOf(uid, () =>
      shop.call('orders-verifyCouponCode', { code, userId: uid, products }, uid),
    );
  for (let i = 0; i < 50; i++) expect(await verify(`T${i}`)).toMatchObject({ problem: 'unknown' });
  await expect(verify('TEN')).rejects.toMatchObject({ status: 'out-of-range' });
  expect(await verify('TEN', 'rahul')).toMatchObject({ success: true });
});
