import { type LineTax, lineTax, type PricedLine, roundToCents } from './money.ts';

export interface Party {
  name: string;
  /** Its tax number; may be empty. */
  gstNo: string;
}

export interface ResaleBuyer extends Party {
  address: { complete: string; pincode: string; city: string; state: string; stateCode: string };
}

/** All that a phone has to say of a resale. */
export interface ResaleInput {
  reseller: Party;
  customer: ResaleBuyer;
  /** What the customer asks for one unit of each line of the order. */
  prices: (number | null)[];
}

/** How a customer sells ordered goods on, `resale` of the order. */
export interface ResaleRecord<Time> {
  reseller: Party;
  customer: ResaleBuyer;
  order: {
    /** Empty until it is saved. */
    createdAt: Time | '';
    /** One for each line of the order, in its order. */
    products: ResaleLine[];
    priceDetails: ResaleTotals;
    /** The bill for the reseller's customer, which the store makes of the record. */
    invoice: { status?: string; url?: string };
  };
}

export interface ResaleLine {
  /** Both for one unit, tax included. */
  purchasedAt: number;
  resaleAt: number;
  /** In per cent. */
  gst: number;
  /** Of the whole line. */
  gstObj: LineTax;
  quantity: number;
}

export interface ResaleTotals {
  /** What is left of `resaleAt` without `gst`. */
  subtotal: number;
  gst: number;
  resaleAt: number;
  purchasedAt: number;
  profit: number;
}

interface Bought extends Pick<PricedLine, 'gst' | 'gstExclusive' | 'price'> {
  gstObj?: LineTax;
}

/** The order knows whether the store took tax then. */
const taxRate = ({ gst = 0, gstObj }: Bought): number => gstObj?.value ?? gst;

/** What one unit cost the customer, tax included. */
export const purchasePrice = (line: Bought): number =>
  line.gstExclusive ? roundToCents(line.price * (1 + taxRate(line) / 100)) : line.price;

/** The record's part about prices: each line at the price that is asked for one unit, none counting as 0. */
export function resaleOrder(
  ordered: (Bought & { quantity: number })[],
  prices: (number | null)[],
): ResaleRecord<never>['order'] {
  const products = ordered.map((line, position): ResaleLine => {
    const purchasedAt = purchasePrice(line);
    const resaleAt = prices[position] ?? 0;
    const { quantity } = line;
    const rate = taxRate(line);
    const gstObj = lineTax({ price: resaleAt, gst: rate, quantity }, true);
    return { purchasedAt, resaleAt, gst: rate, gstObj, quantity };
  });
  const sum = (amount: (line: ResaleLine) => number) =>
    products.reduce((total, line) => total + amount(line), 0);
  const gst = sum((line) => line.gstObj.total);
  const resaleAt = sum((line) => line.resaleAt * line.quantity);
  const purchasedAt = sum((line) => line.purchasedAt * line.quantity);
  return {
    createdAt: '',
    products,
    priceDetails: {
      subtotal: resaleAt - gst,
      gst,
      resaleAt,
      purchasedAt,
      profit: resaleAt - purchasedAt,
    },
    invoice: { status: '', url: '' },
  };
}
