// Calculates how many units can be bought. A stock is a number as text: "0" means sold out, an empty text that it isn't tracked.

/** The limits that the store has set for a product. Its stock only counts if `stopWhenNoQty` is true. */
export interface QuantityLimits {
  minQty?: number;
  /** 0 means no limit. */
  maxQty?: number;
  stopWhenNoQty?: boolean;
}

interface StockedProduct extends QuantityLimits {
  isPriceList?: boolean;
  priceList?: { totalQuantity?: string }[];
  productQty?: string;
}

export const isStockEmpty = (stock: string | undefined): boolean => stock === '0';

/** Whether the stock is lower than the smallest quantity that can be ordered, and the product can't be bought without stock. */
export const isSoldOut = (
  { minQty, stopWhenNoQty }: QuantityLimits,
  stock: string | undefined,
): boolean => maxQuantity({ stopWhenNoQty }, stock) < (minQty || 1);

/** Returns the maximum number of units in one order. */
export function maxQuantity({ maxQty, stopWhenNoQty }: QuantityLimits, stock?: string): number {
  const availableUnits = stopWhenNoQty ? Number.parseInt(stock ?? '', 10) : Number.NaN;
  return Math.min(maxQty || Infinity, Number.isNaN(availableUnits) ? Infinity : availableUnits);
}

/** Why a quantity can't be bought. */
export interface QuantityProblem {
  reason:
    /** The product is sold out, or fewer units are left than one has to buy. */
    | 'none'
    /** Only `limit` units are left. */
    | 'left'
    /** One order must have at most ("most") or at least ("least") `limit` units. */
    | 'most'
    | 'least';
  limit: number;
}

/**
 * Checks whether a quantity can be bought. Each screen calls this before it offers a quantity, and the server before it sells
 * one.
 */
export function findQuantityProblem(
  limits: QuantityLimits,
  stock: string | undefined,
  quantity: number,
): QuantityProblem | undefined {
  const { minQty: minimum = 1, maxQty } = limits;
  const maximum = maxQuantity(limits, stock);
  if (isSoldOut(limits, stock)) return { reason: 'none', limit: 0 };
  if (quantity > maximum) return { reason: maximum === maxQty ? 'most' : 'left', limit: maximum };
  return quantity < minimum ? { reason: 'least', limit: minimum } : undefined;
}

/** Returns the stock of a product, or of each of its variants. */
export const stockLevels = ({
  isPriceList,
  priceList = [],
  productQty,
}: StockedProduct): (string | undefined)[] =>
  isPriceList ? priceList.map(({ totalQuantity }) => totalQuantity) : [productQty];
