import type { AddOns, StaleAddOns } from '../../../common/add-ons.ts';
import type { MemberBenefits } from '../../../common/money.ts';
import type { SubscriptionTerms } from '../../../common/subscription-plan.ts';
import type { ProductColor } from '../../../common/records.ts';
import {
  isSoldOut,
  maxQuantity,
  type QuantityProblem,
  quantityProblem,
} from '../../../common/stock.ts';
import type { Product } from '../catalogue/product';
import type { StoredImage } from '../core/forms/image-upload';
import type { MembershipPlan } from '../membership/membership';

declare global {
  interface StoredValues {
    /** A guest's cart. */
    cart: LineInCart[];
    /** What goes to checkout: lines of the cart, or what is bought at once. */
    productsInCart: CartLine[];
    /** `productsInCart` doesn't come from the cart. */
    buyNowOrder: boolean;
    /** What was chosen at the checkout of the cart, until that order is placed. */
    cartCheckout: OpenCheckout;
    /** What was chosen for a product that is bought without the cart. */
    buyNowCheckout: OpenCheckout;
  }
}

/** What a customer has chosen and typed for an order that isn't placed yet. */
interface OpenCheckout {
  /** Id of the order, once the customer has tried to place or pay it. */
  orderId?: string;
  /** With the customer's comments. */
  products: CartLine[];
  choices: Record<string, unknown>;
}

/** The variant of a product that a line is for: a row of its price list. */
export interface CartPack {
  /** Its label; tells it from the product's others. */
  weight: string;
  /** "pieces": the label is a number of pieces. */
  variantType: string;
  price: number;
  /** Only for "pieces". */
  perPcPrice?: number;
}

/** One product, or one variant of it, in a cart: a copy of what the product was when it was added. */
export interface CartLine {
  /** Only lines that lie in the cart have one. */
  id?: string;
  /** The product, or one of the options below `parentProductId`; empty for a membership plan. */
  productId: string;
  parentProductId?: string;
  name: string;
  description: string;
  img?: Partial<StoredImage>;
  color?: ProductColor;
  pack?: CartPack;
  quantity: number;

  /** For one unit, without add-ons. */
  price: number;
  /** Only with a reduced price: what it was before. */
  mrpPrice?: number;
  /** Since the line was added; in memory only. */
  priceStatus?: { status: 'increase' | 'decrease'; priceDifference: number };
  /** Whether the price depends on the quantity. */
  priceSlabs: { active: boolean };
  gst: number;
  gstExclusive: boolean;
  extraCharges: NonNullable<Product['extraCharges']>;
  isCod: boolean;

  /** 0 means no limit. */
  maxQty: number;
  minQty: number;
  /** The stock: "0" means none left, empty that it isn't kept. */
  totalQty: string;
  /** Can't be bought without stock. */
  stopWhenNoQty: boolean;
  /** On sale. */
  status: boolean;
  /** Whether the store has stopped selling memberships, or subscriptions, altogether; in memory only. */
  isSwitchedOff?: boolean;

  /** "quotation", "subscription", "membership", "free" or the product's own kind; absent for ordinary goods. */
  orderType?: string;
  subData?: Partial<SubscriptionTerms>;
  /** The plan that a membership is bought with, and what it brings. */
  membershipSettings?: MemberBenefits & { plan: MembershipPlan };
  /** The add-ons to choose from; empty for none. */
  templateId: string;
  addOns?: AddOns;
  /** They have to be chosen again; in memory only. */
  staleAddOns?: StaleAddOns;
  /** Empty for the store's own goods. */
  vendorId: string;

  hsn: string;
  sku: string;
  barcode: string;
  barcodeNo: string;
  shippingWt: number;

  /** What the customer adds at checkout. */
  commentMsg: string;
  commentImgs: Partial<StoredImage>[];
}

export type LineInCart = CartLine & { id: string };

/** Not one is left, and it can't be had without stock. */
export const isOutOfStock = ({ stopWhenNoQty, totalQty }: CartLine): boolean =>
  isSoldOut({ stopWhenNoQty }, totalQty);

/** Who asks for a price hears then how many there are. */
const stockOf = ({ orderType, totalQty }: CartLine) => (orderType === 'quotation' ? '' : totalQty);

/** Whether there may be so many. */
export const canHaveQuantity = (line: CartLine, quantity: number): boolean =>
  quantity <= maxQuantity(line, stockOf(line));

/** Whether there may be one more. */
export const canAddOne = (line: CartLine): boolean => canHaveQuantity(line, line.quantity + 1);

/** Unlike a membership, which is sold on its own page, and what customers ask the price of. */
export const hasShelfPrice = ({ orderType }: CartLine): boolean =>
  orderType !== 'membership' && orderType !== 'quotation';

/**
 * Why a line can't be ordered as it is: "off" when it isn't sold any more, "noMemberships" or "noSubscriptions" when the store
 * sells none of them.
 */
export type LineProblem =
  | QuantityProblem
  | { reason: 'addOns' | 'noMemberships' | 'noSubscriptions' | 'off' };

export function lineProblem(line: CartLine): LineProblem | undefined {
  if (line.isSwitchedOff) {
    return { reason: line.orderType === 'membership' ? 'noMemberships' : 'noSubscriptions' };
  }
  if (!line.status) return { reason: 'off' };
  if (line.staleAddOns) return { reason: 'addOns' };
  if (hasMinQty(line)) return quantityProblem(line, stockOf(line), line.quantity);
  return isOutOfStock(line) ? { reason: 'none', limit: 0 } : undefined;
}

/** A line has the limits of the day it was added; this one has those of today. */
export function withCurrentLimits(
  { isPriceList, priceList, productQty, maxQty, stopWhenNoQty }: Product,
  line: LineInCart,
): LineInCart {
  const row = isPriceList && priceList?.find(({ weight }) => weight === line.pack?.weight);
  return {
    ...line,
    maxQty: maxQty || 0,
    stopWhenNoQty: stopWhenNoQty === true,
    totalQty: (row ? row.totalQuantity : productQty) || '',
  };
}

/** Subscriptions and memberships have a quantity of their own. */
export const hasMinQty = ({ orderType }: CartLine): boolean =>
  orderType !== 'subscription' && orderType !== 'membership';

/** Whether a line is for the same product, and for the same variant if it is for one. */
export const isSameProduct = (line: CartLine, other: CartLine): boolean =>
  line.productId === other.productId && (!line.pack || line.pack.weight === other.pack?.weight);

/**
 * One id for one product or variant: the same goods, added on two phones or before and after signing in,
 * are one line. A membership plan is no product; a cart holds one.
 */
export const cartLineId = ({ productId, pack, orderType = '' }: CartLine): string =>
  pack ? `${productId}-${encodeURIComponent(pack.weight)}` : productId || orderType;

/** A customer's cart with what was put into it before signing in. The customer's own lines win. */
export function mergeGuestCart(own: LineInCart[], guest: LineInCart[]): LineInCart[] {
  return guest.reduce(
    (lines, line) => (lines.some((other) => isSameProduct(line, other)) ? lines : [...lines, line]),
    own,
  );
}
