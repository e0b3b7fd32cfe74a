import type { Query } from 'firebase/firestore';
import { ProductListing } from './product-listing';
import { ListingSorting } from './listing-sorting';
import type { ProductWithId } from './product';

const store = vi.hoisted(() => ({ tell: (_ids: string) => {} }));

vi.mock('firebase/firestore', async (original) =>
  Object.assign({}, await original<object>(), {
    query: () => ({}),
    limit: () => ({}),
    onSnapshot: (_list: Query, _how: object, show: (page: object) => void) => {
      const docsOf = (ids: string) =>
        Array.from(ids).map((id) => ({ id, data: () => ({ nameToSearch: id }) }));
      const metadata = { fromCache: false };
      store.tell = (ids) => show({ docs: docsOf(ids), size: ids.length, metadata });
      store.tell('abc');
      return () => {};
    },
  }),
);

const goods = [
  { id: 'on request', discountedPrice: 0 },
  { id: 'tea', discountedPrice: 10 },
  { id: 'jam', discountedPrice: 20 },
  { id: 'lamp in a deal', discountedPrice: 30 },
  { id: 'rug', discountedPrice: 40 },
] as ProductWithId[];

it.each([
  ['asc', ['lamp in a deal', 'tea', 'jam', 'rug', 'on request']],
  ['desc', ['rug', 'jam', 'tea', 'lamp in a deal', 'on request']],
] as const)(
  'sorts products by the price that the customer pays (%s), and puts those without a price last',
  async (order, expected) => {
    const stored = order === 'asc' ? goods : goods.toReversed();
    const listing = new ProductListing(async () => ({}) as Query, {
      pageSize: () => 2,
      failed: () => {},
      find: async (page) => ({
        products: stored.slice(2 * page, 2 * page + 2),
        isComplete: page === 2,
      }),
      order: new ListingSorting({ by: 'discountedPrice', order }),
      getMisplaced: async () => goods.filter(({ id }) => id.includes('deal')),
      prepare: async (products) =>
        products.map((one) => ({ ...one, ...(one.id.includes('deal') && { discountedPrice: 5 }) })),
    });
    while (!listing.isComplete()) await listing.loadMore();
    expect(listing.value()!.map(({ id }) => id)).toEqual(expected);
  },
);

it('removes hidden products from an open listing, and adds new ones', async () => {
  const listing = new ProductListing(async () => ({}) as Query, {
    pageSize: () => 3,
    failed: () => {},
    isLive: true,
    order: new ListingSorting({ by: 'nameToSearch', order: 'asc' }),
    prepare: async (products) => products,
  });
  await listing.loadMore();
  const shown = async (page: string) => {
    store.tell(page);
    await vi.waitFor(() => {});
    return listing
      .value()!
      .map(({ id }) => id)
      .join('');
  };
  expect(await shown('acd')).toBe('acd');
  // The new product pushes the last one off the live page.
  expect(await shown('abc')).toBe('abcd');
});
