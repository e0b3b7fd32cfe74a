// Decides what the invoices of an order contain. Everything that the customer pays for is on exactly one of them.
import { lineName, packText } from '../../common/line-name.ts';
import {
  goodsValue,
  lineTax,
  roundToCents,
  splitAmount,
  taxRateForCharges,
} from '../../common/money.ts';
import { agreedTermsOf } from '../../common/order-amounts.ts';
import { isStorePickup } from '../../common/available-lines.ts';
import { type BilledItem, totalOf } from '../papers/billed-items.ts';
import { joinWithCommas } from '../papers/invoice-context.ts';
import type { Line, Order } from '../records.ts';

/** The units of a line that the store supplies. All amounts include tax; `total` is what is left after all discounts. */
export interface BilledLine extends BilledItem {
  line: Line;
  units: number;
  /** The list price of all units. */
  listed: number;
  off: { list: number; coupon: number; membership: number; staff: number };
  /** The add-ons, which have no tax. Their price isn't part of `total`. */
  addOns?: BilledItem;
}

export interface OrderInvoice {
  /** The name of its file. */
  file: string;
  number: string;
  /** The vendor who sells the products. Otherwise, the store does. */
  vendor?: NonNullable<Order['vendors']>[number];
  lines: BilledLine[];
  charges: BilledItem[];
}

export const STORE_INVOICE_FILE = 'invoice';
export const CHARGE_INVOICE_FILE = 'extra-charge';
export const vendorInvoiceFile = (at: number) => `vendor-${at + 1}`;

/** Returns everything that an invoice adds up. */
export const billedItemsOf = ({ lines, charges }: OrderInvoice): BilledItem[] => [
  ...lines.flatMap(separateAddOns),
  ...charges,
];

const separateAddOns = (line: BilledLine): BilledItem[] => [
  line,
  ...(line.addOns ? [line.addOns] : []),
];

/**
 * Returns the order's invoices. With `isByVendor`, each vendor has one for their own products, and so has the extra charge. The
 * store's own invoice contains the rest, and is left out if there is none.
 */
export function invoicesOf(order: Order, number: number, isByVendor: boolean): OrderInvoice[] {
  const { extraCharge, ...others } = chargesOf(order);
  const charges = Object.values(others);
  const lines = linesOf(order);
  matchTotal(billedTotal(order), lines.flatMap(separateAddOns), [extraCharge, ...charges]);
  const vendors = isByVendor ? (order.vendors ?? []) : [];
  const own = lines.filter(({ line }) => vendors.every(({ id }) => id !== line.vendorId));
  const isChargeApart = vendors.length > 0 && extraCharge.total > 0;
  const store = {
    file: STORE_INVOICE_FILE,
    number: String(number),
    lines: own,
    charges: [...(isChargeApart ? [] : [extraCharge]), ...charges].filter(({ total }) => total),
  };
  const hasRest = own.some(({ units }) => units > 0) || store.charges.length > 0;
  return [
    ...(hasRest || vendors.length === 0 ? [store] : []),
    ...vendors.map((vendor, at) => ({
      file: vendorInvoiceFile(at),
      number: `${number}-${at + 1}`,
      vendor,
      lines: lines.filter(({ line }) => line.vendorId === vendor.id),
      charges: [],
    })),
    ...(isChargeApart
      ? [{ file: CHARGE_INVOICE_FILE, number: `${number}-0`, lines: [], charges: [extraCharge] }]
      : []),
  ];
}

function chargesOf(order: Order) {
  const { lines, isTaxed, deliveryOrPickupCharge, extraCharge } = agreedTermsOf(order);
  const { extraChargeOnOrder, extraChargeOnPayment } = order;
  const rate = taxRateForCharges(lines, isTaxed);
  const charge = (name: string, total: number): BilledItem => ({
    name,
    rate,
    total: roundToCents(total),
  });
  return {
    extraCharge: charge(extraChargeOnOrder?.name || 'Extra charge', extraCharge),
    fee: charge(extraChargeOnPayment?.name || 'Payment charge', extraChargeOnPayment?.charge ?? 0),
    carriage: charge(isStorePickup(order) ? 'Store pickup' : 'Delivery', deliveryOrPickupCharge),
  };
}

function linesOf(order: Order): BilledLine[] {
  const { lines, isTaxed, staffDiscount } = agreedTermsOf(order);
  const priced = lines.map((line) => {
    const price = goodsValue([line], isTaxed);
    const listed = goodsValue([{ ...line, price: line.mrpPrice || line.price }], isTaxed);
    const { couponDiscount: coupon = 0, membershipDiscount: membership = 0 } = line;
    const addOns = line.orderType === 'free' ? 0 : (line.addOns?.totalPrice ?? 0);
    const net = price + addOns - coupon - membership;
    return { line, listed, off: { list: listed - price, coupon, membership }, addOns, net };
  });
  const staff = splitAmount(
    staffDiscount,
    priced.map(({ net }) => net),
  );
  return priced.map(({ line, listed, off, addOns, net }, at): BilledLine => {
    const units = line.quantity - Math.min(line.quantity, order.unavailable?.[at] ?? 0);
    const part = (amount: number) => (amount * units) / line.quantity;
    // A discount above the price of the products lowers the charges, see `matchTotal`.
    const staffDiscountOfLine = Math.min(net, staff[at]!);
    const paid = net - staffDiscountOfLine;
    // Discounts lower the price of the add-ons only if they are higher than the price of the product.
    const paidForAddOns = Math.min(addOns, paid);
    return {
      line,
      name: joinWithCommas([lineName(line), packText(line)]),
      rate: lineTax(line, isTaxed).value,
      units,
      listed: part(listed),
      off: {
        list: part(off.list),
        coupon: part(off.coupon),
        membership: part(off.membership),
        staff: part(staffDiscountOfLine - (addOns - paidForAddOns)),
      },
      total: roundToCents(part(paid - paidForAddOns)),
      ...(addOns && {
        addOns: { name: addOnNames(line), rate: 0, total: roundToCents(part(paidForAddOns)) },
      }),
    };
  });
}

/**
 * Changes the amounts so that all invoices together add up to the order's `total`. The last part of the products takes the rounding
 * difference. If the products cost nothing, the staff's discount may be higher than their price, and lowers the charges.
 */
function matchTotal(total: number, products: BilledItem[], charges: BilledItem[]): void {
  const excess = totalOf([...products, ...charges]) - total;
  const last = products.findLast((part) => part.total);
  const changed = last ? [last] : charges;
  const parts = splitAmount(
    excess,
    changed.map((item) => item.total),
  );
  for (const [at, item] of changed.entries()) item.total = roundToCents(item.total - parts[at]!);
}

function addOnNames({ addOns }: Line): string {
  const sets = Object.values(addOns?.options ?? {}).flat();
  const names = new Set(sets.flatMap(({ options }) => options.map(({ name }) => name)));
  return `Add-ons: ${joinWithCommas([...names])}`;
}

/**
 * Returns the total without unavailable units. If they became unavailable after the payment, `totalAmountToPaid` still includes
 * them.
 */
const billedTotal = ({ totalAmountToPaid, stillInTotal = 0 }: Order): number =>
  roundToCents(totalAmountToPaid - stillInTotal);
