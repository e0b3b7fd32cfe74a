// Subscriptions: on which days they deliver, and the order for each of them.
import { lineTax } from '../../common/money.ts';
import { dayText, daysLater, isoDay, weekday } from '../days.ts';
import type { Doc, Fields, Transaction } from '../db.ts';
import type { Host } from '../host.ts';
import {
  type Address,
  type Payment,
  type PaymentSettings,
  type Product,
  read,
} from '../records.ts';
import { isPaid, type Paid } from './payment.ts';
import { prepareShare } from './subscription-money.ts';

export interface Subscription extends Fields {
  type: 'daily' | 'weekly' | 'monthly';
  active: boolean;
  qtyPerDay: number;
  product: Product & { id: string; parentProductId?: string; variantValue?: string };
  deliverySlot?: { start: string; end: string } | Record<string, never>;
  deliveryDays?: string[];
  deliveryDates?: (string | number)[];
  totalDeliveries: number;
  amountPayable: number;
  address?: Address;
  billingAddress?: Address;
  createdAt: Date;
  user: { id: string; name?: string };
  payment?: Partial<Payment>;
  ordersAt?: Date[];
  orderCreated?: number;
}

/** No plan is longer; it ends the search for a weekday that is misspelt. */
const LONGEST = 5 * 366;

/** The first days from tomorrow on that the plan names, as many as were bought. */
export function deliveryDays(
  { type, totalDeliveries, deliveryDays = [], deliveryDates = [] }: Subscription,
  from: Date,
  zone: string,
): Date[] {
  const dates = deliveryDates.map((date) => String(date).padStart(2, '0'));
  const isWanted = (day: Date) => {
    if (type === 'weekly') return deliveryDays.includes(weekday(day, zone));
    if (type === 'monthly') return dates.includes(isoDay(day, zone).slice(-2));
    return true;
  };
  const days: Date[] = [];
  for (let ahead = 1; ahead <= LONGEST && days.length < totalDeliveries; ahead++) {
    const day = daysLater(from, ahead);
    if (isWanted(day)) days.push(day);
  }
  return days;
}

/** Whether a delivery should have come by now. Most have none on most days, and are left alone. */
function isDue(host: Host, { ordersAt = [], orderCreated = 0 }: Subscription): boolean {
  const next = ordersAt[orderCreated];
  return next !== undefined && isoDay(next, host.zone) <= isoDay(host.now(), host.zone);
}

/** Makes the orders of today, and those of days on which the store was closed. */
export async function deliverSubscriptions(host: Host): Promise<void> {
  const running = await host.db.query<Subscription>('subscriptions', {
    where: [['active', '==', true]],
  });
  for (const subscription of running) {
    try {
      if (!isDue(host, subscription.data)) continue;
      const { mode, completed } = subscription.data.payment ?? {};
      // Customers write this record themselves: only the store's own book says what is paid.
      const isPrepaid =
        completed === true && (await isPaid(host, subscription as unknown as Doc<Paid>));
      if (isPrepaid || mode === 'cash') await deliverDue(host, subscription, isPrepaid);
    } catch (error) {
      host.log(error, `subscription ${subscription.id}`);
    }
  }
}

async function deliverDue(
  host: Host,
  { path, id }: Doc<Subscription>,
  isPrepaid: boolean,
): Promise<void> {
  const { isGstApplicable } = await read<PaymentSettings>(host.db, 'payment/info');
  for (let again = true; again;) {
    again = await host.db.transaction(async (documents) => {
      const now = await documents.get<Subscription>(path);
      if (!now?.data.active || !isDue(host, now.data)) return false;
      const { ordersAt = [], orderCreated = 0 } = now.data;
      const date = ordersAt[orderCreated]!;
      const { cost, moveTo } = await prepareShare(documents, id, now.data, isPrepaid);
      const order = orderFor(host, id, now.data, date, {
        isPrepaid,
        taxed: isGstApplicable === true,
        total: cost,
      });
      // Clients choose the ids of orders and subscriptions.
      const usual = `${id}-${orderCreated + 1}`;
      const place = (await documents.get(`orders/${usual}`)) ? host.db.newId() : usual;
      documents.set(`orders/${place}`, order);
      moveTo(place);
      documents.update(path, { orderCreated: orderCreated + 1 });
      return true;
    });
  }
}

/** Days that pass while a subscription is paused are made up for at its end. */
export async function postponePaused(host: Host): Promise<void> {
  const paused = await host.db.query<Subscription>('subscriptions', {
    where: [['active', '==', false]],
  });
  const today = isoDay(host.now(), host.zone);
  for (const { path, id, data } of paused) {
    const postpone = async (documents: Transaction) => {
      const now = await documents.get<Subscription>(path);
      if (!now || now.data.active) return;
      const { ordersAt = [], orderCreated = 0 } = now.data;
      const made = ordersAt.slice(0, orderCreated);
      const ahead = ordersAt.slice(orderCreated);
      // They are in order. Telling a day takes so long that looking at all of them holds up the store.
      const next = ahead.findIndex((date) => isoDay(date, host.zone) > today);
      const missed = next < 0 ? ahead.length : next;
      if (missed === 0) return;
      const last = ordersAt.at(-1)!;
      const from = isoDay(last, host.zone) > today ? last : host.now();
      const more = deliveryDays({ ...now.data, totalDeliveries: missed }, from, host.zone);
      documents.update(path, { ordersAt: [...made, ...ahead.slice(missed), ...more] });
    };
    // One that can't be read must not keep the others from being delivered.
    try {
      if (isDue(host, data)) await host.db.transaction(postpone);
    } catch (error) {
      host.log(error, `subscription ${id}`);
    }
  }
}

function orderFor(
  host: Host,
  id: string,
  subscription: Subscription,
  date: Date,
  { isPrepaid, taxed, total }: { isPrepaid: boolean; taxed: boolean; total: number },
): Fields {
  const { product, qtyPerDay, user, payment } = subscription;
  const { lat, lng } = subscription.address ?? {};
  const {
    ordersAt: _,
    address: _to,
    billingAddress: _payer,
    payment: _paid,
    ...subData
  } = subscription;
  const line = {
    productId: product.id,
    ...(product.parentProductId && { parentProductId: product.parentProductId }),
    name: product.prodName,
    ...(product.variantValue && { pack: { weight: product.variantValue, variantType: 'variant' } }),
    img: product.coverPic ?? null,
    quantity: qtyPerDay,
    price: total / qtyPerDay,
    gst: product.gst ?? 0,
    // The plan's price is what the customer pays, tax included.
    gstExclusive: false,
    orderType: 'subscription',
    vendorId: product.vendorId ?? '',
    subData,
  };
  const gstObj = lineTax({ ...line, orderType: undefined }, taxed);
  return {
    orderId: null,
    userId: user.id,
    userName: user.name ?? '',
    msgId: `subscription-${id}-${dayText(date, host.zone).replaceAll(' ', '-')}`,
    region: '',
    vendorId: '',
    createdAt: host.now(),
    status: 'Confirmed',
    orderType: 'subscription',
    autoConfirmOrder: false,
    metaData: { source: 'subscription' },
    products: [{ ...line, gstObj }],
    address: subscription.address ?? null,
    // By it, nearby agents are found.
    ...(lat && lng && { deliveryLatLng: { lat, lng } }),
    billingAddress: subscription.billingAddress ?? subscription.address ?? null,
    customerGstNo: '',
    totalMrp: total,
    discountOnMrp: 0,
    productsPrice: total,
    couponDiscount: 0,
    couponId: '',
    couponName: '',
    membershipDiscount: 0,
    delivery: 0,
    storePickupObj: {},
    deliveryGstObj: { value: 0, total: 0, extraChargeGst: 0 },
    defaultGst: gstObj.total,
    totalAmountToPaid: total,
    walletAmount: 0,
    cashbackAmount: 0,
    scheduledDate: date,
    scheduledTime: subscription.deliverySlot?.start ? subscription.deliverySlot : '',
    uploadedDoc: { name: '', uploads: [] },
    payment: isPrepaid
      ? {
          mode: null,
          ...payment,
          details: null,
          completed: true,
          received: true,
          status: 'completed',
        }
      : { completed: false, mode: 'cash', details: { amount: total } },
  };
}
