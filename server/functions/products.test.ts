import { beforeEach, expect, it } from 'vitest';
import { openTestStore, type TestStore } from '../test-store.ts';

let shop: TestStore;
beforeEach(async () => {
  shop = await openTestStore();
});

it("stores a customer's request to see prices once, and shows them when the staff accept it", async () => {
  const ask = () => shop.call('products-sendPriceRequest', 'meera', 'meera');
  const answers = (await Promise.all([ask(), ask()])).map(({ status }) => status);
  expect(new Set(answers)).toEqual(new Set(['already_sent', 'sent']));
  const accept = (uid: string) => shop.call('products-acceptPriceRequest', uid, 'anita');
  expect(await accept('rahul')).toEqual({ status: 'not_found' });
  expect(await accept('meera')).toEqual({ status: 'accepted' });
  expect(await shop.read('users/meera')).toMatchObject({ showPrices: true });
  expect(await shop.read('priceRequests/meera')).toMatchObject({ active: true, userName: 'Meera' });
});

it('adds copies of a product as its options', async () => {
  await shop.db.update('products/tea', { vendorId: 'vikram', rating: { average: 5 } });
  await shop.db.set('users/vikram', { role: 'vendor' });
  const copy = (copies: number, uid: string, id = 'tea') =>
    shop.call('products-makeCopies', { id: 'try', copies, product: { id } }, uid);
  expect(await copy(11, 'anita')).toEqual({ success: false });
  await expect(copy(1, 'vikram', 'lamp')).rejects.toMatchObject({ status: 'permission-denied' });
  // The second call is a retry after a lost response.
  for (let tries = 0; tries < 2; tries++) {
    expect(await copy(2, 'vikram')).toEqual({ success: true });
  }
  const options = await shop.db.query('products/tea/options');
  expect(options).toHaveLength(2);
  expect(options[0]!.data).toMatchObject({ prodName: 'Tea', ptype: 'child', parentId: 'tea' });
  expect(options[0]!.data).not.toHaveProperty('rating');
  const listed = (await shop.read<{ options: { optionId: string }[] }>('products/tea'))!.options;
  expect(new Set(listed.map(({ optionId }) => optionId))).toEqual(
    new Set(options.map(({ id }) => id)),
  );
});
