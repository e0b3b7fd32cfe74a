// What one unit of a product costs: its price or that of a pack, quantity prices, deals and the retailers' discount.
import { dayInMs, toLocalTime } from './clock.ts';

export interface PriceRow {
  /** The label of the pack, size or weight. */
  weight: string;
  price: number;
  discountedPrice?: number;
}

export interface PriceSlab {
  /** First and last quantity, both included. */
  qty: [number, number];
  price: number;
  mrp: number;
}

/** How often a subscription's goods come. */
export const planTypes = ['daily', 'weekly', 'monthly'] as const;
export type PlanType = (typeof planTypes)[number];

export interface CatalogPrices {
  prodPrice?: number;
  discountedPrice?: number;
  isPriceList?: boolean;
  priceList?: PriceRow[];
  variantType?: string;
  /** "showcase", "food", "booking", "appointment" or "quotation"; absent for ordinary goods. */
  productType?: string;
  /** In per cent. */
  subscription?: { isAllowed?: boolean } & { [plan in `${PlanType}Discount`]?: number };
  priceSlabs?: {
    active?: boolean;
    singleSlabs?: PriceSlab[];
    variantSlabs?: Record<string, PriceSlab[]>;
  };
}

export interface UnitPrice {
  price: number;
  /** Only with a reduced price: what it was before. */
  mrpPrice?: number;
}

/** Vendors write the records of their goods themselves: nothing in one may lower what other goods cost. */
export const nonNegative = (amount: unknown): number => Math.max(0, Number(amount) || 0);

/** Packs of "pieces" are labelled with their number, and priced by the piece. */
export const piecesPerPack = (product: CatalogPrices, label: string) =>
  product.variantType === 'pieces' ? Math.max(1, Number.parseInt(label, 10) || 1) : 1;

/** The price of one unit when so many are bought; nothing when the product has no such pack (any more). */
export function unitPrice(
  product: CatalogPrices,
  quantity: number,
  label?: string,
): UnitPrice | undefined {
  // The rows stay when the store goes over to one price.
  const rows = product.isPriceList ? product.priceList : undefined;
  const row = rows?.find((candidate) => candidate.weight === label);
  if (label !== undefined && !row) return undefined;
  const pieces = row ? piecesPerPack(product, row.weight) : 1;
  const full = nonNegative(row ? row.price : product.prodPrice);
  const charged = nonNegative((row ?? product).discountedPrice) || full;
  const isQuotation = product.productType === 'quotation';

  const unit: UnitPrice = isQuotation ? { price: 0, mrpPrice: 0 } : { price: charged * pieces };
  if (!isQuotation && charged !== full) unit.mrpPrice = full * pieces;

  const slab = quantityPriceFor(product, quantity, label);
  if (!slab) return unit;
  const [price, mrp] = [slab.price, slab.mrp].map(nonNegative) as [number, number];
  return { ...unit, price: price * pieces, mrpPrice: mrp * pieces };
}

/** As the staff sell it: what customers ask the price of is an ordinary product without one, which they name each time. */
export function asSoldByStaff<Product extends CatalogPrices>(product: Product): Product {
  if (product.productType !== 'quotation') return product;
  const noPrice = { price: 0, discountedPrice: 0 };
  return {
    ...product,
    productType: undefined,
    prodPrice: 0,
    discountedPrice: 0,
    priceList: product.priceList?.map((row) => ({ ...row, ...noPrice })),
    priceSlabs: undefined,
  };
}

/** A product's own extra charge, as a part of the price of one unit. */
export function extraChargePerUnit(
  { charge, chargeAllQty }: { charge?: number; chargeAllQty?: boolean },
  quantity: number,
): number {
  return nonNegative(charge) / (chargeAllQty ? 1 : quantity);
}

export const planDiscount = ({ subscription }: CatalogPrices, plan: PlanType): number =>
  Math.min(100, nonNegative(subscription?.[`${plan}Discount`]));

/**
 * The price of one unit in a subscription: the plan's discount is taken off the list price. No delivery costs more than
 * buying the same once, which `offer` may make cheaper for this customer.
 */
export function subscriptionPrice(
  product: CatalogPrices,
  plan: PlanType,
  { label, quantity = 1 }: { label?: string; quantity?: number },
  ...offer: [offer: PersonalOffer, isRetailer: boolean] | []
): { price: number; mrpPrice: number } | undefined {
  const unit = unitPrice({ ...product, priceSlabs: undefined }, 1, label);
  const once = unitPrice(product, quantity, label);
  if (!unit || !once) return undefined;
  const { price, mrpPrice = price } = unit;
  const inPlan = mrpPrice - (mrpPrice * planDiscount(product, plan)) / 100;
  const [own = {}, isRetailer = false] = offer;
  return { price: Math.min(inPlan, personalPrice(once, own, isRetailer).price), mrpPrice };
}

/** The quantity price that applies to so many. */
export function quantityPriceFor(
  product: CatalogPrices,
  quantity: number,
  label?: string,
): PriceSlab | undefined {
  const { active, singleSlabs, variantSlabs } = product.priceSlabs ?? {};
  if (!active) return undefined;
  const slabs = product.isPriceList ? variantSlabs?.[label ?? ''] : singleSlabs;
  return slabs?.find(({ qty: [first, last] }) => first <= quantity && quantity <= last);
}

export interface PersonalOffer {
  /** Per cent of a deal that runs now, 0 included. */
  dealDiscount?: number;
  retailDiscount?: number;
  /** "percentage" or absent; every other value means an amount. */
  retailDiscountType?: string;
  /** For goods without a price: the one that the staff and this customer have agreed on. */
  agreedPrice?: number;
}

/** The lowest price counts: the store's own, the deal's or the retailer's. Discounts are taken off the list price. */
export function personalPrice<Price extends UnitPrice>(
  unit: Price,
  offer: PersonalOffer,
  isRetailer: boolean,
): Price {
  const { dealDiscount = 0, retailDiscount = 0, retailDiscountType = 'percentage' } = offer;
  if (!unit.price && offer.agreedPrice)
    return { ...unit, price: offer.agreedPrice, mrpPrice: undefined };
  const before = unit.mrpPrice || unit.price;
  const less = (percent: number) => before - (before * percent) / 100;
  const isPercentage = retailDiscountType === 'percentage';
  const retail = isPercentage ? less(retailDiscount) : before - retailDiscount;
  const price = Math.max(0, Math.min(less(dealDiscount), isRetailer ? retail : before));
  return price < unit.price ? { ...unit, price, mrpPrice: before } : unit;
}

interface DealMoment {
  date: string | Date;
  time: string | Date;
}

export interface Deal {
  isAllowed?: boolean;
  discount?: number;
  start: DealMoment;
  end: DealMoment;
  specificUsers?: { active?: boolean; users?: { id: string; discount: number }[] };
}

/** The discount in per cent that a deal gives this person now. Its times are those on the clock of `zone`. */
export function dealDiscount(
  deal: Deal | undefined,
  uid: string | undefined,
  now: Date,
  zone?: string,
): number | undefined {
  if (deal?.isAllowed !== true) return undefined;
  const { active, users = [] } = deal.specificUsers ?? {};
  const chosen = active && users.length > 0;
  const own = users.find(({ id }) => id === uid);
  if (chosen && !own) return undefined;
  const present = toLocalTime(now, zone);
  const [start, end] = dealTimes(deal, zone);
  const runs = start < present && present < end;
  return runs ? (chosen ? own!.discount : (deal.discount ?? 0)) : undefined;
}

/** From when to when a deal runs, as `toLocalTime` tells it. A day without a time counts whole. */
export const dealTimes = ({ start, end }: Deal, zone?: string): [start: number, end: number] => [
  shownAt(start, 0, zone),
  shownAt(end, dayInMs, zone),
];

/** The day of `date` with the hour and minute of `time`; NaN, which no clock reaches, without a date. */
function shownAt({ date, time }: DealMoment, untimed: number, zone?: string): number {
  const [days, at] = [toLocalTime(date, zone), time ? toLocalTime(time, zone) : 0];
  return days - (days % dayInMs) + (time ? (at % dayInMs) - (at % 60_000) : untimed);
}
