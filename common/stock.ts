// How many of something can be had. A stock is a number as text: "0" means none, an empty one isn't counted.

/** What the store has set for its goods. Only those that stop at their stock are limited by it. */
export interface QuantityLimits {
  minQty?: number;
  /** 0 means no limit. */
  maxQty?: number;
  stopWhenNoQty?: boolean;
}

interface Stocked extends QuantityLimits {
  isPriceList?: boolean;
  priceList?: { totalQuantity?: string }[];
  productQty?: string;
}

export const isStockEmpty = (stock: string | undefined): boolean => stock === '0';

/** Fewer are left than one has to take, and it can't be had without stock. */
export const isSoldOut = (
  { minQty, stopWhenNoQty }: QuantityLimits,
  stock: string | undefined,
): boolean => maxQuantity({ stopWhenNoQty }, stock) < (minQty || 1);

/** As many as one order may hold. */
export function maxQuantity({ maxQty, stopWhenNoQty }: QuantityLimits, stock?: string): number {
  const left = stopWhenNoQty ? Number.parseInt(stock ?? '', 10) : Number.NaN;
  return Math.min(maxQty || Infinity, Number.isNaN(left) ? Infinity : left);
}

/** Why so many can't be had. */
export interface QuantityProblem {
  reason:
    /** Nothing is left, or less than one has to take. */
    | 'none'
    /** Only `limit` are left. */
    | 'left'
    /** One order may hold `limit` at most, or must hold them at least. */
    | 'most'
    | 'least';
  limit: number;
}

/** The one rule: every screen asks it before it offers so many, and the store before it sells them. */
export function quantityProblem(
  goods: QuantityLimits,
  stock: string | undefined,
  quantity: number,
): QuantityProblem | undefined {
  const { minQty: least = 1, maxQty } = goods;
  const most = maxQuantity(goods, stock);
  if (isSoldOut(goods, stock)) return { reason: 'none', limit: 0 };
  if (quantity > most) return { reason: most === maxQty ? 'most' : 'left', limit: most };
  return quantity < least ? { reason: 'least', limit: least } : undefined;
}

/** Of a product by itself, or of each row of its price list. */
export const stockLevels = ({
  isPriceList,
  priceList = [],
  productQty,
}: Stocked): (string | undefined)[] =>
  isPriceList ? priceList.map(({ totalQuantity }) => totalQuantity) : [productQty];
