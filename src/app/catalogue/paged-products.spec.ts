import type { Query } from 'firebase/firestore';
import { PagedProducts } from './paged-products';

interface Part {
  after?: string;
  before?: string;
  first?: number;
  last?: number;
}

/** The products in the database, each a letter. */
const store = vi.hoisted(() => ({ products: '' }));

vi.mock('firebase/firestore', async (original) => ({
  ...(await original<object>()),
  limit: (first: number) => ({ first }),
  limitToLast: (last: number) => ({ last }),
  startAfter: ({ id }: { id: string }) => ({ after: id }),
  endBefore: ({ id }: { id: string }) => ({ before: id }),
  query: (_list: unknown, ...parts: Part[]) => Object.assign({}, ...parts) as Part,
  onSnapshot: (
    { after, before, first, last }: Part,
    _options: unknown,
    onChange: (found: object) => void,
  ) => {
    const from = after ? store.products.indexOf(after) + 1 : 0;
    const range = store.products.slice(from, before ? store.products.indexOf(before) : undefined);
    const found = last ? range.slice(-last) : range.slice(0, first);
    const docs = Array.from(found, (id) => ({ id, data: () => ({}) }));
    queueMicrotask(() => onChange({ docs, metadata: { fromCache: false } }));
    return () => {};
  },
}));

it('shows a full first page again after a product was added', async () => {
  store.products = 'abcdef';
  const pages = new PagedProducts(
    () => ({}) as Query,
    () => 2,
    () => {},
  );
  const shown = () =>
    pages
      .products()
      ?.map(({ id }) => id)
      .join('');
  await pages.showFirst();
  await pages.showNext();
  await pages.showNext();
  expect(shown()).toBe('ef');
  store.products = `n${store.products}`;
  await pages.showPrevious();
  expect(shown()).toBe('cd');
  await pages.showPrevious();
  expect(shown()).toBe('ab');
  // Only the new product is before this page.
  expect(await pages.showPrevious()).toBe(true);
  expect(shown()).toBe('na');
});
