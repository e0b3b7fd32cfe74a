import { beforeEach, expect, it } from 'vitest';
import type { DeliveryCodeRecord } from '../../common/records.ts';
import type { Order } from '../records.ts';
import { TEA, openTestStore, type TestStore } from '../test-store.ts';

let shop: TestStore;
let otp: number;
beforeEach(async () => {
  shop = await openTestStore();
  await shop.db.update('settings/store', { verifyDeliveryOtp: true });
  await shop.order('o1');
  ({ otp } = (await shop.read<DeliveryCodeRecord>('orders/o1/codes/delivery'))!);
  await ask('assignAgent', 'anita', { agentId: 'dev' });
  await ask('setStatus', 'dev', { status: 'Dispatched' });
});

async function ask(name: string, uid: string, more: object): Promise<unknown> {
  const { status, why } = await shop.call(`orders-${name}`, { orderDocId: 'o1', ...more }, uid);
  return why ?? status;
}
const deliver = (code?: number, uid = 'dev', orderDocId = 'o1') =>
  ask('setStatus', uid, { orderDocId, status: 'Delivered', otp: code });
const takeCash = (code?: number) => ask('noteReceived', 'dev', { hasCome: true, otp: code });
const order = async () => (await shop.read<Order>('orders/o1'))!;

it('an agent needs the code to take cash and to deliver, but not to retry a call', async () => {
  expect(otp).toBeGreaterThan(999);
  expect([await takeCash(), await takeCash(otp - 1)]).toEqual(['noCode', 'wrongCode']);
  expect([await deliver(), await deliver(otp + 1)]).toEqual(['noCode', 'wrongCode']);
  expect(await order()).toMatchObject({ status: 'Dispatched', payment: { completed: false } });

  expect([await takeCash(otp), await takeCash(otp)]).toEqual(['done', 'done']);
  expect([await deliver(otp), await deliver(otp)]).toEqual(['done', 'done']);
  expect(await order()).toMatchObject({ status: 'Delivered', payment: { completed: true } });
});

const letPass = (minutes: number) => (shop.time = new Date(shop.time.getTime() + minutes * 60_000));

it('after five wrong codes, an agent has to wait, and twice as long each further time', async () => {
  // A phone that got no response sends the same code again.
  for (let tries = 0; tries < 9; tries++) expect(await deliver(1)).toBe('wrongCode');
  for (const code of [2, 3, 4, 5]) expect(await deliver(code)).toBe('wrongCode');
  expect([await deliver(otp), await takeCash(otp)]).toEqual(['tooManyCodes', 'tooManyCodes']);
  letPass(15);
  for (const code of [6, 7, 8, 9, 10]) expect(await deliver(code)).toBe('wrongCode');
  letPass(29);
  expect(await deliver(otp)).toBe('tooManyCodes');
  letPass(1);
  expect(await deliver(otp)).toBe('done');
});

it("counts an agent's wrong codes in all their orders together, but not against the next agent", async () => {
  await shop.db.set('users/divya', { role: 'deliveryAgent' });
  await shop.order(
    'o2',
    { products: [{ ...TEA, quantity: 1 }] },
    { deliveryAgentId: 'dev', status: 'Dispatched' },
  );
  for (const code of [1, 2, 3]) expect(await deliver(code)).toBe('wrongCode');
  for (const code of [1, 2]) expect(await deliver(code, 'dev', 'o2')).toBe('wrongCode');
  expect([await deliver(otp), await deliver(3, 'dev', 'o2')]).toEqual([
    'tooManyCodes',
    'tooManyCodes',
  ]);

  expect(await ask('assignAgent', 'dev', { agentId: 'divya' })).toBe('done');
  expect(await deliver(otp, 'divya')).toBe('done');
  expect(await deliver(3, 'dev', 'o2')).toBe('tooManyCodes');
});

it("wrong codes don't count any more once the order is delivered, or after a day", async () => {
  for (const code of [1, 2, 3, 4]) expect(await deliver(code)).toBe('wrongCode');
  expect(await deliver(otp)).toBe('done');
  await shop.order(
    'o2',
    { products: [{ ...TEA, quantity: 1 }] },
    { deliveryAgentId: 'dev', status: 'Dispatched' },
  );
  for (const code of [1, 2, 3, 4]) expect(await deliver(code, 'dev', 'o2')).toBe('wrongCode');
  letPass(24 * 60);
  for (const code of [5, 6, 7, 8]) expect(await deliver(code, 'dev', 'o2')).toBe('wrongCode');
});

it('the staff need no code, and nor does an agent who collects the cash later', async () => {
  expect(await deliver(undefined, 'anita')).toBe('done');
  expect(await takeCash()).toBe('done');
});

it('no agent needs a code in a store that has switched it off', async () => {
  await shop.db.update('settings/store', { verifyDeliveryOtp: false });
  expect(await deliver()).toBe('done');
});
