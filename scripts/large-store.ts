// Creates the sample store as it would be after three busy years, to test the app with long lists.
import type { DatabaseSync } from 'node:sqlite';
import { isPlainObject } from '../common/plain-object.ts';
import { searchTextsOf } from '../common/search-texts.ts';
import { Documents } from '../server/database/documents.ts';
import type { Doc, Fields } from '../server/db.ts';
import { LocalDb } from '../server/hosts/local/db.ts';
import type { LocalHost } from '../server/hosts/local/host.ts';
import { nameOf } from '../server/seed/people.ts';
import { IN_ALL_REGIONS, type RecordsByPath } from '../server/seed/sample.ts';

export const GROWN_STORE = {
  products: 20_000,
  categories: 300,
  /** How many of the products are in the first of the new categories. */
  inOneCategory: 4000,
  orders: 8000,
  /** The newest orders, which the store still has to process. */
  openOrders: 560,
  /** The orders of one customer, Meera. */
  ordersOfOne: 628,
  customers: 4000,
  bookings: 5000,
  /** The number of subscriptions, and also of appointments, feedbacks and service requests. */
  others: 800,
  sections: 60,
  pincodes: 3000,
};

const HOUR = 3_600_000;
const THREE_YEARS = 3 * 365 * 24 * HOUR;
const RECORDS_PER_COMMIT = 500;

const FIRST_NAMES =
  'Aarav Asha Bina Dilip Farah Gita Hari Isha Jaya Kiran Lata Mohan Nisha Omar Priya Ravi';
const LAST_NAMES =
  'Bose Das Gupta Iyer Jain Khan Kumar Mehta Nair Patel Rao Roy Sen Shah Singh Verma';
const customerName = (n: number) => {
  const [first, last] = [FIRST_NAMES.split(' '), LAST_NAMES.split(' ')];
  return `${first[n % first.length]} ${last[Math.floor(n / first.length) % last.length]}`;
};

/**
 * Adds copies of the sample store's own records. The copies already have what triggers would add, so none run for them: that
 * would take an hour. Reopen the store afterwards.
 */
export async function growStore(host: LocalHost, sqlite: DatabaseSync): Promise<void> {
  const records = await createRecords(host);
  // Opened after the queries above, so that it knows the indexes they created.
  const documents = new Documents(sqlite);
  const db = new LocalDb(documents);
  for (let first = 0; first < records.length; first += RECORDS_PER_COMMIT) {
    await db.transaction(async (write) => {
      for (const [path, fields] of records.slice(first, first + RECORDS_PER_COMMIT))
        write.set(path, fields);
    });
  }
  host.search.clear();
  await host.search.ensureIndex(db, documents);
}

async function createRecords(host: LocalHost): Promise<[string, Fields][]> {
  const { db, publicAddress } = host;
  const samples = async (collection: string, fits: (data: Fields) => unknown = () => true) =>
    (await db.query(collection)).filter(({ data }) => fits(data));
  const data = async (path: string) => (await db.get(path))!.data;
  const records: RecordsByPath = {};
  /** Returns the nth copy of some samples. Its times are moved back, so that the copies are spread evenly over the years. */
  const copy = (from: Doc[], n: number, count: number, newest: Date) => {
    const sample = from[n % from.length]!;
    const created = (sample.data['createdAt'] ?? newest) as Date;
    const time = newest.getTime() - ((n + 1) * THREE_YEARS) / count;
    return { sample, fields: shiftTimes(sample.data, time - created.getTime()) as Fields };
  };
  const today = host.now();

  const [category] = await samples('categories', ({ isSubcategories }) => !isSubcategories);
  for (let n = 0; n < GROWN_STORE.categories; n++) {
    const sortedAt = new Date(today.getTime() - THREE_YEARS - n * HOUR);
    records[`categories/aisle-${n}`] = { ...category!.data, name: `Aisle ${n + 1}`, sortedAt };
  }

  const goods = await samples('products', ({ status, productType, options }) => {
    return status && !productType && !(options as unknown[] | undefined)?.length;
  });
  for (let n = 0; n < GROWN_STORE.products; n++) {
    const { fields } = copy(goods, n, GROWN_STORE.products, today);
    const aisle = n < GROWN_STORE.inOneCategory ? 0 : n % GROWN_STORE.categories;
    const prodName = `${String(fields['prodName'])} ${n + 1}`;
    records[`products/p${n}`] = {
      ...fields,
      prodName,
      nameToSearch: prodName.toLowerCase(),
      productCode: `P${n + 1}`,
      categories: [`aisle-${aisle}`],
      dynamicLink: `${publicAddress}/product-details/p${n}/`,
    };
  }

  const meera = await data('users/meera');
  for (let n = 0; n < GROWN_STORE.customers; n++) {
    const lastAccessAt = new Date(today.getTime() - (n + 1) * HOUR);
    const phoneNo = `+9191${String(10_000_000 + n * 7919).slice(-8)}`;
    const person = { name: customerName(n), phoneNo };
    records[`users/c${n}`] = {
      ...meera,
      ...person,
      lowercaseName: person.name.toLowerCase(),
      searchTexts: searchTextsOf(person),
      email: `c${n}@example.com`,
      lastAccessAt,
      defaultAddress: { ...(meera['defaultAddress'] as Fields), ...person },
    };
    records[`chats/c${n}`] = {
      name: person.name,
      userPhoneNo: phoneNo,
      unreadMsgs: n % 40 ? 0 : 1,
      unreadAdminMsgs: 0,
      totalMsgs: 1,
      adminActive: false,
      userActive: false,
      lastMessage: 'Thank you!',
      lastMessageAt: lastAccessAt,
    };
    records[`chats/c${n}/messages/thanks`] = {
      type: 'txt',
      author: 'user',
      message: 'Thank you!',
      createdAt: lastAccessAt,
      isRead: n % 40 > 0,
      published: true,
    };
  }

  const isOpen = ({ status }: Fields) => ['Pending', 'Confirmed'].includes(status as string);
  const orders = await samples('orders', ({ orderType }) => orderType !== 'quotation');
  const open = orders.filter((order) => isOpen(order.data));
  const done = orders.filter((order) => order.data['status'] === 'Delivered');
  const { last } = (await data('counters/orders')) as { last: number };
  for (let n = 0; n < GROWN_STORE.orders; n++) {
    const isNew = n < GROWN_STORE.openOrders;
    const { sample, fields } = copy(isNew ? open : done, n, GROWN_STORE.orders, today);
    const isMeeras = n % Math.floor(GROWN_STORE.orders / GROWN_STORE.ordersOfOne) === 0;
    const customer = n % GROWN_STORE.customers;
    const lines = fields['products'] as Fields[];
    records[`orders/o${n}`] = {
      ...fields,
      products: lines.map((line, at) => {
        const id = `p${(2 * n + at) % GROWN_STORE.products}`;
        return { ...line, id, productId: id, name: records[`products/${id}`]!['prodName'] };
      }),
      // The oldest order has the lowest number.
      orderId: last + GROWN_STORE.orders - n,
      msgId: `order-o${n}`,
      userId: isMeeras ? 'meera' : `c${customer}`,
      userName: isMeeras ? nameOf('meera') : customerName(customer),
      ...(!isNew && n % 4 === 0 && { deliveryAgentId: 'dev', deliveryStatus: 'delivered' }),
    };
    records[`ledger/o${n}`] = await data(`ledger/${sample.id}`);
  }
  records['counters/orders'] = { last: last + GROWN_STORE.orders };

  const booked = await samples('bookings');
  const { last: lastBooking } = (await data('counters/bookings')) as { last: number };
  for (let n = 0; n < GROWN_STORE.bookings; n++) {
    const { fields } = copy(booked, n, GROWN_STORE.bookings, today);
    const id = n % GROWN_STORE.customers;
    records[`bookings/b${n}`] = {
      ...fields,
      bookingId: `B${lastBooking + GROWN_STORE.bookings - n}`,
      user: { ...(fields['user'] as Fields), id: `c${id}`, name: customerName(id) },
    };
  }
  records['counters/bookings'] = { last: lastBooking + GROWN_STORE.bookings };

  for (const kind of ['subscriptions', 'appointments', 'feedbacks', 'serviceRequests']) {
    const found = await samples(kind);
    for (let n = 0; n < GROWN_STORE.others; n++) {
      const { fields } = copy(found, n, GROWN_STORE.others, today);
      // By now, all orders of the subscription have been created.
      const days = fields['ordersAt'] as Date[] | undefined;
      records[`${kind}/more-${n}`] = { ...fields, ...(days && { orderCreated: days.length }) };
    }
  }

  const home = await data('pages/homepage');
  const sections = home['sections'] as Fields[];
  const shelf = await samples('widgets/home-favourites/products');
  for (let n = sections.length; n < GROWN_STORE.sections; n++) {
    const widgetID = `shelf-${n}`;
    sections.push({
      type: 'productCarousel',
      widgetID,
      sectionName: `Shelf ${n}`,
      ...IN_ALL_REGIONS,
    });
    records[`widgets/${widgetID}`] = {};
    for (const { id, data: product } of shelf) {
      records[`widgets/${widgetID}/products/${id}`] = product;
    }
  }
  records['pages/homepage'] = home;

  const delivery = await data('features/delivery');
  const [pincode] = delivery['deliveryPincodes'] as Fields[];
  const more = Array.from({ length: GROWN_STORE.pincodes }, (_, n) => ({
    ...pincode,
    pincode: String(200_000 + n),
  }));
  const deliveryPincodes = [...(delivery['deliveryPincodes'] as Fields[]), ...more];
  records['features/delivery'] = { ...delivery, deliveryPincodes };

  for (const kind of ['products', 'users'] as const) {
    const { count } = (await data(`analytics/${kind}`)) as { count: number };
    const added = kind === 'products' ? GROWN_STORE.products : GROWN_STORE.customers;
    records[`analytics/${kind}`] = { ...(await data(`analytics/${kind}`)), count: count + added };
  }
  return Object.entries(records);
}

/** The format in which forms store a time, such as the end of a deal. */
const isoTimePattern = /^\d{4}-\d\d-\d\dT[\d:.]+Z$/;

function shiftTimes(value: unknown, by: number): unknown {
  if (value instanceof Date) return new Date(value.getTime() + by);
  if (typeof value === 'string' && isoTimePattern.test(value)) {
    return new Date(Date.parse(value) + by).toISOString();
  }
  if (Array.isArray(value)) return value.map((item) => shiftTimes(item, by));
  if (!isPlainObject(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, item]) => [key, shiftTimes(item, by)]),
  );
}
