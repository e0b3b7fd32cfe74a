import { beforeEach, expect, it } from 'vitest';
import { openTestStore, type TestStore } from '../test-store.ts';

let shop: TestStore;
beforeEach(async () => {
  shop = await openTestStore();
});

const wallet = async (uid: string) => (await shop.read<{ wallet: object }>(`users/${uid}`))!.wallet;

it('credits a top-up once, to the customer who paid, with the amount that the gateway took', async () => {
  const txnDetails = await shop.paid(250);
  const topUp = (uid: string, txnId: string) =>
    shop.call(
      'wallet-addMoneyToWalletByUser',
      { uid, mode: 'razorpay', txnDetails, amount: 9999, balance: 0, txnId },
      uid,
    );
  expect(await Promise.all([topUp('meera', 't1'), topUp('meera', 't2')])).toEqual([
    { status: 'success' },
    { status: 'success' },
  ]);
  expect(await topUp('rahul', 't3')).toEqual({ status: 'failed' });
  expect(await wallet('meera')).toMatchObject({ balance: 350 });
  expect(await wallet('rahul')).toMatchObject({ balance: 0 });
  expect(await shop.db.query('users/meera/walletTransactions')).toHaveLength(1);
});

it('uses a payment for the wallet or for an order, never for both', async () => {
  await shop.order('o1');
  const [first, second] = [await shop.paid(140), await shop.paid(140)];
  const topUp = (txnDetails: object) => {
    const payment = { uid: 'meera', mode: 'razorpay', txnDetails, amount: 140, txnId: 't1' };
    return shop.call('wallet-addMoneyToWalletByUser', payment, 'meera');
  };
  const payOrder = (txnRes: object) => {
    const payment = { order: { id: 'o1' }, mode: 'razorpay', txnRes, amount: 140 };
    return shop.call('payments-saveOrderPaymentDetails', payment, 'meera');
  };
  expect([await topUp(first), await payOrder(first)]).toEqual([
    { status: 'success' },
    { status: 'failed', isInWallet: true },
  ]);
  expect([await payOrder(second), await topUp(second)]).toEqual([
    { status: 'success' },
    { status: 'failed' },
  ]);
  expect(await wallet('meera')).toMatchObject({ balance: 240 });
});

it.each([
  ['adding money', 'addMoneyToSingleUserWallet', { type: 'wallet', amount: 30 }, true, 130, 20],
  [
    'adding cashback',
    'addMoneyToSingleUserWallet',
    { type: 'cashback', amount: 30 },
    true,
    100,
    50,
  ],
  ['adding nothing', 'addMoneyToSingleUserWallet', { type: 'wallet', amount: 0 }, false, 100, 20],
  ['taking money', 'chargeUser', { message: 'Broken jar', amount: 30 }, true, 70, 20],
  [
    'taking more than there is',
    'chargeUser',
    { message: 'Broken jar', amount: 101 },
    false,
    100,
    20,
  ],
])(
  'counts a double tap by the staff only once: %s',
  async (_, name, more, status, balance, cashback) => {
    const argument = { uid: 'meera', storeName: 'Corner Shop', ...more };
    const tap = () => shop.call(`wallet-${name}`, argument, 'anita');
    expect(await Promise.all([tap(), tap()])).toMatchObject([{ status }, { status }]);
    expect(await wallet('meera')).toEqual({ balance, cashback });
  },
);

it('ignores a second credit with the same id, even if its amount differs', async () => {
  const credit = (amount: number) => {
    const argument = { id: 'c1', uid: 'meera', storeName: 'Corner Shop', type: 'wallet', amount };
    return shop.call('wallet-addMoneyToSingleUserWallet', argument, 'anita');
  };
  expect(await credit(50)).toEqual({ status: true, isRepeated: false });
  expect(await credit(5)).toEqual({ status: true, isRepeated: true });
  expect(await wallet('meera')).toMatchObject({ balance: 150 });
});

it("doesn't let managers give money to themselves", async () => {
  const permissions = ['admin-allusers'];
  await shop.db.update('features/managers/managersList/manoj', { permissions });
  const give = (uid: string) => {
    const credit = { uid, storeName: 'Corner Shop', type: 'wallet', amount: 50 };
    return shop.call('wallet-addMoneyToSingleUserWallet', credit, 'manoj');
  };
  expect(await give('meera')).toMatchObject({ status: true });
  await expect(give('manoj')).rejects.toMatchObject({ status: 'permission-denied' });
});
