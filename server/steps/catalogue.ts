import { setImmediate as othersFirst } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import { sayTo } from '../chat.ts';
import type { Doc, Fields, Query } from '../db.ts';
import type { Host } from '../host.ts';
import { forEachOf } from '../people.ts';
import type { Picture } from '../../common/records.ts';
import { sentence } from '../../common/sentences.ts';
import { isUsedUp } from '../../common/stock.ts';
import { type Order, type Product, read, type User } from '../records.ts';
import { optionsOf, recordsOf, regionsAround, searchRecord } from '../search-record.ts';
import type { Change, Step } from './step.ts';

interface CatalogueProduct extends Product {
  dynamicLink?: string;
  vendorName?: string;
  inactiveByVendor?: boolean;
  options?: Option[];
}

interface Option {
  optionId: string;
  color: unknown;
  coverPic: string;
}

interface Vendor {
  name?: string;
  displayName?: string;
  phone?: string;
  active?: boolean;
  activeByVendor?: boolean;
  /** Goods and orders of the record that it took the place of are still to follow. */
  movedFrom?: string;
}

/** What a vendor's products tell of the vendor. */
const onProducts = ({ name, displayName, active, activeByVendor }: Vendor) => ({
  vendorName: displayName || name || '',
  // Whom the staff has switched off can't open the app, and so can't prepare anything.
  inactiveByVendor: active === false || activeByVendor === false,
});

const PRODUCT = 'products/{id}';
const OPTION = 'products/{id}/options/{option}';

/** The link, the vendor's name and whether the vendor sells stand on the product, where cards read them. */
const completeProduct: Step = {
  on: PRODUCT,
  async run(host, { after }) {
    if (!after) return;
    const product = after.data as unknown as CatalogueProduct;
    const { vendorId } = product;
    const vendor = vendorId
      ? await read<Vendor>(host.db, `features/multiVendor/vendors/${vendorId}`)
      : {};
    const wanted = {
      dynamicLink: `${host.publicAddress}/product-details/${after.id}/`,
      ...onProducts(vendor),
    };
    const isComplete =
      product.dynamicLink === wanted.dynamicLink &&
      (product.vendorName ?? '') === wanted.vendorName &&
      (product.inactiveByVendor ?? false) === wanted.inactiveByVendor;
    if (!isComplete && (await host.db.get(after.path))) await host.db.update(after.path, wanted);
  },
};

const countProducts: Step = {
  on: PRODUCT,
  async run(host, { before, after }) {
    if (before && after) return;
    const count = await host.db.count('products');
    await host.db.set('analytics/products', { count }, { merge: true });
  },
};

const indexed = (on: string): Step => ({
  on,
  async run(host, { before, written, after }) {
    if (!after) {
      if (before) await host.search.remove(before.id);
      return;
    }
    const gone = Object.keys(before?.data ?? {}).filter((field) => !(field in after.data));
    // A sale changes only the stock: it must not cost a look at every category and brand.
    const isMoved = !isDeepStrictEqual(placesOf(before), placesOf(written));
    const record = searchRecord(
      after,
      isMoved ? await regionsAround(host.db, after.data) : undefined,
    );
    await host.search.save([
      { ...Object.fromEntries(gone.map((field) => [field, null])), ...record },
    ]);
  },
});

/** What decides in which regions a product is found; undefined where there is no product. */
const placesOf = (product: Doc | undefined) =>
  product && [product.data['categories'], product.data['brands']];

/** Where a category or brand is sold decides who finds its products. */
const reindexed = (on: string, field: 'categories' | 'brands'): Step => ({
  on,
  async run(host, { before, after }) {
    const regions = (document?: Doc) => JSON.stringify(document?.data['regionId'] ?? []);
    if (!before || !after || regions(before) === regions(after)) return;
    const below = field === 'categories' ? await host.db.query(`${after.path}/subcategories`) : [];
    const found = new Map<string, Doc>();
    for (const place of [after, ...below]) {
      const products = await host.db.query('products', {
        where: [[field, 'array-contains', place.id]],
      });
      for (const product of products) found.set(product.path, product);
    }
    if (found.size > 0) await host.search.save(await recordsOf(host.db, [...found.values()]));
  },
});

/** The product's list of its colours. */
const listOptions: Step = {
  on: OPTION,
  async run(host, { params: { id = '', option = '' } }) {
    await host.db.transaction(async (documents) => {
      const [product, now] = await Promise.all([
        documents.get<CatalogueProduct>(`products/${id}`),
        documents.get<{ color?: unknown; coverPic?: Picture }>(`products/${id}/options/${option}`),
      ]);
      if (!product) return;
      const { options = [] } = product.data;
      const entry = now && {
        optionId: option,
        color: now.data.color ?? '',
        coverPic: now.data.coverPic?.mob ?? now.data.coverPic?.url ?? '',
      };
      const known = options.find(({ optionId }) => optionId === option);
      if (JSON.stringify(known) === JSON.stringify(entry)) return;
      const others = options.filter((other) => other !== known);
      const changed = !entry
        ? others
        : known
          ? options.map((other) => (other === known ? entry : other))
          : [...options, entry];
      documents.update(product.path, { options: changed });
    });
  },
};

/** Whether something of the product can be had again. */
function isBack({ before, after }: Change): boolean {
  if (!before || !after) return false;
  const [old, now] = [before.data, after.data] as unknown as [Product, Product];
  const single = isUsedUp(old.productQty) && !isUsedUp(now.productQty);
  const row = (now.priceList ?? []).some(
    ({ weight, totalQuantity }) =>
      !isUsedUp(totalQuantity) &&
      isUsedUp(old.priceList?.find((other) => other.weight === weight)?.totalQuantity),
  );
  return single || row;
}

/** Tells those who have asked for it, once. */
const backInStock = (on: string): Step => ({
  on,
  async run(host, change) {
    const { after } = change;
    if (!after || !isBack(change)) return;
    const { prodName } = after.data as unknown as Product;
    const requests = await host.db.query<{ createdAt?: Date }>(`${after.path}/notifications`);
    await forEachOf(requests, host, async (request) => {
      const asked = request.data.createdAt?.getTime() ?? 0;
      await sayTo(host, request.id, `stock-${after.id}-${asked}`, {
        message: sentence('backInStock', { name: prodName }),
        btns: [{ txt: 'View product', task: 'productView' }],
        productId: change.params['id'],
      });
      await host.db.delete(request.path);
    });
  },
});

/** A product's options are sold only as long as the product is, and go with it. */
const followProduct: Step = {
  on: PRODUCT,
  async run(host, { before, after }) {
    if (!before) return;
    const isSold = after?.data['status'] !== false;
    if (after && isSold === (before.data['status'] !== false)) return;
    for (const { path, data } of await host.db.query(`${before.path}/options`)) {
      if (!after) await host.db.delete(path);
      // Those that the staff have switched off themselves stay off.
      else if (isSold ? data['offWithProduct'] === true : data['status'] !== false) {
        const approved = after.data['approved'];
        await host.db.update(path, {
          status: isSold,
          offWithProduct: !isSold,
          ...(isSold && approved !== undefined && { approved }),
        });
      }
    }
  },
};

interface Rating {
  status?: string;
  rating: number;
}

/** Ratings of people who have bought the product are shown. */
const rated: Step = {
  on: 'products/{id}/ratings/{uid}',
  async run(host, { after, params: { id = '', uid = '' } }) {
    const rating = after && (await host.db.get<Rating>(after.path));
    if (rating && !rating.data.status && (await hasBought(host, uid, id))) {
      await host.db.update(rating.path, { status: 'approved' });
    }
    await summarise(host, id);
  },
};

async function hasBought(host: Host, uid: string, product: string): Promise<boolean> {
  const orders = await host.db.query<Order>('orders', {
    where: [
      ['userId', '==', uid],
      ['status', '==', 'Delivered'],
    ],
  });
  return orders.some(({ data }) =>
    data.products.some(
      ({ productId, parentProductId }) => productId === product || parentProductId === product,
    ),
  );
}

/** Counts, so that a product with thousands of ratings costs as much as one with ten. */
async function summarise(host: Host, id: string): Promise<void> {
  const steps = [1, 2, 3, 4, 5];
  const counts = await Promise.all(
    steps.map((rating) =>
      host.db.count(`products/${id}/ratings`, {
        where: [
          ['status', '==', 'approved'],
          ['rating', '==', rating],
        ],
      }),
    ),
  );
  const totalRatings = counts.reduce((sum, count) => sum + count, 0);
  const points = counts.reduce((sum, count, position) => sum + count * steps[position]!, 0);
  const average = totalRatings > 0 ? Math.round((points / totalRatings) * 10) / 10 : 0;
  const stars = Object.fromEntries(steps.map((rating, position) => [rating, counts[position]]));
  const rating = { totalRatings, average, stars };
  const product = await host.db.get(`products/${id}`);
  if (!product || JSON.stringify(product.data['rating']) === JSON.stringify(rating)) return;
  await host.db.update(product.path, { rating });
}

const VENDORS = 'features/multiVendor/vendors';

/** Whoever has proven to have the vendor's number, and has no shop yet. */
async function ownerOf(host: Host, { phone }: Vendor): Promise<Doc<User> | undefined> {
  const account = phone ? await host.accounts.findByPhone(phone) : undefined;
  const user = account && (await host.db.get<User>(`users/${account.uid}`));
  const role = user?.data.role ?? 'user';
  const isFree =
    role === 'user' || (role === 'vendor' && !(await host.db.get(`${VENDORS}/${user!.id}`)));
  return isFree ? user : undefined;
}

/** A vendor works under the own uid, which the staff doesn't know when it writes the record. */
async function handOver(host: Host, { id, path, data }: Doc): Promise<boolean> {
  const user = await ownerOf(host, data);
  if (!user || user.id === id) return false;
  await host.db.transaction(async (documents) => {
    const record = await documents.get(path);
    if (!record) return;
    documents.set(`${VENDORS}/${user.id}`, { ...record.data, movedFrom: id });
    documents.delete(path);
    documents.update(user.path, { role: 'vendor' });
  });
  return true;
}

/** What was ordered before the vendor signed up is the vendor's to prepare as well. */
async function updateOrders(host: Host, from: string, to: string): Promise<void> {
  const own = { where: [['vendorIds', 'array-contains', from]] } satisfies Query;
  const renamed = (id: string) => (id === from ? to : id);
  for (const { path } of await host.db.query('orders', own)) {
    await othersFirst();
    await host.db.transaction(async (documents) => {
      const order = (await documents.get<Order>(path))?.data;
      if (!order) return;
      documents.update(path, {
        vendorIds: order.vendorIds?.map(renamed),
        vendors: order.vendors?.map((vendor) => ({ ...vendor, id: renamed(vendor.id) })),
        products: order.products.map((line) => {
          if (line.vendorId !== from) return line;
          const { vendorStatus } = line;
          return {
            ...line,
            vendorId: to,
            ...(vendorStatus && { vendorStatus: { ...vendorStatus, id: to } }),
          };
        }),
      });
    });
  }
}

/** The vendor may sign up after the staff have written the record. */
const newVendor: Step = {
  on: 'users/{uid}',
  async run(host, { before, after }) {
    if (before || !after) return;
    const phone = (await host.accounts.find(after.id))?.phoneNo;
    if (!phone) return;
    const query = { where: [['phone', '==', phone]], limit: 1 } satisfies Query;
    for (const record of await host.db.query(VENDORS, query)) await handOver(host, record);
  },
};

/** Whoever is no vendor any more shops again. */
async function dismiss(host: Host, id: string): Promise<void> {
  await host.db.transaction(async (documents) => {
    const [user, record] = await Promise.all([
      documents.get<User>(`users/${id}`),
      documents.get(`${VENDORS}/${id}`),
    ]);
    if (user?.data.role === 'vendor' && !record) documents.update(user.path, { role: 'user' });
  });
}

const vendorAccount: Step = {
  on: `${VENDORS}/{id}`,
  async run(host, { before, after, params: { id = '' } }) {
    if (!after) return dismiss(host, id);
    if (await handOver(host, after)) return;
    const vendor = after.data as Vendor;
    const shown = onProducts(vendor);
    const { movedFrom } = vendor;
    if (movedFrom) {
      await updateProducts(host, movedFrom, { vendorId: after.id, ...shown });
      await updateOrders(host, movedFrom, after.id);
      // Until then, a second try goes on with what is left.
      await host.db.update(after.path, { movedFrom: '' });
    } else if (before && !isDeepStrictEqual(onProducts(before.data), shown)) {
      await updateProducts(host, after.id, shown);
    }
  },
};

async function updateProducts(host: Host, vendorId: string, changes: Fields): Promise<void> {
  const products = await host.db.query('products', { where: [['vendorId', '==', vendorId]] });
  for (const product of products) {
    await othersFirst();
    for (const { path, data } of [product, ...(await optionsOf(host.db, product))]) {
      const isDone = Object.entries(changes).every(([field, value]) => data[field] === value);
      if (!isDone) await host.db.update(path, changes);
    }
  }
}

export const catalogueSteps: Step[] = [
  completeProduct,
  countProducts,
  indexed(PRODUCT),
  indexed(OPTION),
  listOptions,
  followProduct,
  backInStock(PRODUCT),
  backInStock(OPTION),
  reindexed('categories/{id}', 'categories'),
  reindexed('brands/{id}', 'brands'),
  rated,
  vendorAccount,
  newVendor,
];
