import { goodsValue, rounded, withCoupon } from '../../common/money.ts';
import { takenInAll } from '../book.ts';
import { type VendorStep, vendorProgress } from '../../common/vendor-step.ts';
import { straightKm } from '../../common/places.ts';
import { increment } from '../db.ts';
import type { Caller, Host, Position } from '../host.ts';
import { endSubscriptions } from '../orders/binding.ts';
import { deliveryRules, positionOf, priceCheckout } from '../orders/checkout.ts';
import { type Coupon, couponProblem, isCovered } from '../orders/coupon.ts';
import { makeInvoice } from '../orders/invoice.ts';
import { noteRating, takeStep } from '../orders/notes.ts';
import { type Ledger, isByProof, ledgerPath, reserveStock } from '../orders/ledger.ts';
import { placeOrder as place } from '../orders/place.ts';
import { prepareStock } from '../orders/stock.ts';
import { type Address, type Order } from '../records.ts';
import { prepareMoves } from '../wallet.ts';
import { id, isId, isRecord, lines, number, record, text } from '../calls/arguments.ts';
import { owner, refused, signedIn, staff } from '../calls/callers.ts';
import { CallError } from '../calls/function.ts';

/** Prices a checkout. Clients also call it with nothing, to wake the server. */
export async function getOrderPaymentDetails(host: Host, argument: unknown) {
  if (!argument) return null;
  const asked = record(argument);
  const option = record<{ id: string }>(asked['customDeliverySettings'] ?? {});
  return priceCheckout(
    host,
    {
      lines: lines(asked['products'] ?? []),
      address: asked['address'] ? record<Address>(asked['address'], 'The address') : undefined,
      taxed: asked['isGstApplicable'] !== false,
    },
    (await deliveryRules(host, option.id)) ?? {},
  );
}

/** Places an order under the id of its message; the staff do so for their customers. */
export async function placeOrder(host: Host, argument: unknown, caller: Caller) {
  const { uid } = await signedIn(host, caller);
  const sent = record<Order>(argument, 'The order');
  const isByStaff = sent.userId !== undefined && sent.userId !== uid;
  if (isByStaff) await staff(host, caller, 'admin-orders');
  return place(host, { id: id(sent.msgId, 'The message id'), sent, uid, isByStaff });
}

/** A vendor goes on with the own lines of an order. */
export async function setVendorStatus(host: Host, argument: unknown, caller: Caller) {
  const { uid, role } = await signedIn(host, caller);
  if (role !== 'vendor') throw refused();
  const { orderDocId, step, lines: own } = record<VendorStep & { orderDocId: string }>(argument);
  const isSound =
    vendorProgress.includes(step!) &&
    Array.isArray(own) &&
    own.every(
      ({ missing, quantity }) => Number.isInteger(missing) && missing >= 0 && missing <= quantity,
    );
  if (!isSound) throw new CallError('invalid-argument', 'The step is missing or wrong.');
  const order = id(orderDocId, 'The order');
  return { status: await takeStep(host, order, uid, { step: step!, lines: own }) };
}

/** A customer rates one line of an order. */
export async function rateLine(host: Host, argument: unknown, caller: Caller) {
  const { uid } = await signedIn(host, caller);
  const asked = record(argument);
  const rating = Math.min(5, Math.max(1, number(asked['rating'], 'The rating')));
  const index = number(asked['index'], 'The line');
  await noteRating(host, id(asked['orderDocId'], 'The order'), uid, { index, rating });
  return null;
}

/** Whether the goods are there; for an order that is placed they are taken at once. */
export async function manageInventory(
  host: Host,
  argument: unknown,
  caller: Caller,
): Promise<{ status: boolean }> {
  const asked = record(argument);
  const { uid } = await signedIn(host, caller);
  if (!asked['orderId']) {
    const wanted = lines(asked['products']);
    const { enough } = await host.db.transaction((documents) => prepareStock(documents, wanted));
    return { status: enough };
  }
  const order = await host.db.get<Order>(`orders/${id(asked['orderId'], 'The order')}`);
  if (!order) return { status: false };
  if (order.data.userId !== uid) throw refused();
  return { status: await reserveStock(host, order.id) };
}

/** Tries a coupon on a checkout. */
export async function verifyCouponCode(host: Host, argument: unknown, caller: Caller) {
  const asked = record(argument);
  const { uid } = await owner(host, caller, asked['userId']);
  const details = record(asked['paymentDetails'], 'The prices');
  const name = text(asked['code'] ?? '', 'The code')
    .trim()
    .toUpperCase();
  const products = lines(details['products']);
  const taxed = asked['isGstApplicable'] !== false;
  const [coupon] = await host.db.query<Coupon>('features/coupons/codes', {
    where: [['name', '==', name]],
    limit: 1,
  });
  const refusal = await couponProblem(host, coupon, { uid, lines: products, taxed });
  if (refusal) return { success: false, ...refusal };
  const applied = withCoupon(products, (line) => isCovered(coupon.data, line), coupon.data, taxed);
  const total = number(details['totalPayable'], 'The total');
  return {
    success: true,
    couponId: coupon.id,
    couponName: coupon.data.name,
    codAvailable: coupon.data.codAvailable ?? true,
    ...applied,
    totalPayable: Math.max(0, total - applied.couponDiscount),
  };
}

/** Takes a returned order back, with a refund to the customer's wallet. */
export async function returnOrderByAdmin(
  host: Host,
  argument: unknown,
  caller: Caller,
): Promise<{ status: boolean }> {
  await staff(host, caller, 'admin-orders');
  const asked = record(argument);
  const order = id(record(asked['order'], 'The order')['id'], 'The order');
  const refund = number(asked['refundAmount'] ?? 0, 'The refund');
  let endsPlan = false;
  const status = await host.db.transaction(async (documents) => {
    const found = await documents.get<Order>(`orders/${order}`);
    if (!found || !['Dispatched', 'Delivered'].includes(found.data.status)) return false;
    if (refund < 0 || refund > found.data.totalAmountToPaid) return false;
    // A refund for other goods doesn't end what is delivered every day.
    const { autoConfirmOrder, payment, products, totalAmountToPaid } = found.data;
    const { additionalDiscount = 0, defaultGst = 0 } = found.data;
    const plans = products.filter(({ orderType }) =>
      ['subscription', 'membership'].includes(orderType ?? ''),
    );
    const planned = plans.reduce(
      (sum, line) => sum - (line.couponDiscount ?? 0) - (line.membershipDiscount ?? 0),
      goodsValue(plans, defaultGst > 0),
    );
    endsPlan = refund > rounded(totalAmountToPaid + additionalDiscount - planned);
    // What was refunded for missing items isn't paid out again. The book doesn't know of cash and of proofs.
    const book = (await documents.get<Ledger>(ledgerPath(order)))?.data ?? {};
    const paid = takenInAll(book);
    const isShown = isByProof(found.data);
    const isKnown = paid > 0 && payment?.mode !== 'cash' && !isShown;
    // An order that confirms itself keeps its total when items are missing.
    const most = isKnown ? paid : autoConfirmOrder && isShown ? totalAmountToPaid : Infinity;
    const amount = Math.min(refund, Math.max(0, most - (book.refunded ?? 0)));
    const credit = {
      key: `return-${order}`,
      purse: 'balance',
      amount,
      message: `Refund of order ${found.data.orderId}`,
    } as const;
    const wallet = await prepareMoves(documents, found.data.userId, [credit]);
    if (!wallet.covered) return false;
    wallet.write();
    documents.update(found.path, { status: 'Returned' });
    if (amount > 0) {
      documents.set(ledgerPath(order), { refunded: increment(amount) }, { merge: true });
    }
    return true;
  });
  if (status && endsPlan) await endSubscriptions(host, order);
  return { status };
}

export async function generateInvoiceByAdmin(host: Host, argument: unknown, caller: Caller) {
  await staff(host, caller, 'admin-orders');
  const invoice = await makeInvoice(host, id(record(argument)['orderId'], 'The order'));
  return invoice ?? { status: 'not_generated' };
}

interface Region {
  name?: string;
  vendorId?: string;
  active?: boolean;
  position?: Position;
  radiusKm?: number;
}

/** The nearest of the store's regions that reaches the place. */
export async function getNearestStoreRegion(host: Host, argument: unknown, caller: Caller) {
  await signedIn(host, caller);
  const { location, regions } = record(argument);
  const place = positionOf(isRecord(location) ? location : undefined);
  const named = Array.isArray(regions) ? (regions as unknown[]).slice(0, 500) : [];
  const found = await Promise.all(
    named
      .map((region) => (isRecord(region) ? region['id'] : undefined))
      .filter(isId)
      .map((region) => host.db.get<Region>(`features/multiRegion/regions/${region}`)),
  );
  const placed = found.filter((region) => region?.data.active && region.data.position);
  if (!place || placed.length === 0) return { status: 'failure', deliverable: false };
  const [nearest] = placed
    .map((region) => ({ ...region!, km: straightKm(region!.data.position!, place) }))
    .filter(({ km, data }) => km <= (data.radiusKm ?? 0))
    .sort((a, b) => a.km - b.km);
  if (!nearest) return { status: 'success', deliverable: false };
  const { name = '', vendorId } = nearest.data;
  const region = { id: nearest.id, name, ...(vendorId && { vendorId }) };
  return { status: 'success', deliverable: true, region };
}
