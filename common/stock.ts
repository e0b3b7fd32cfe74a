// Who may have goods of which there are none left. A stock is a number as text; an empty one isn't counted.

interface Stocked {
  isPriceList?: boolean;
  priceList?: { totalQuantity?: string }[];
  productQty?: string;
  stopWhenNoQty?: boolean;
}

export const isUsedUp = (stock: string | undefined): boolean => stock === '0';

/** Used up, and not to be had without stock. */
export const isSoldOut = (
  { stopWhenNoQty }: Pick<Stocked, 'stopWhenNoQty'>,
  stock: string | undefined,
): boolean => stopWhenNoQty === true && isUsedUp(stock);

/** As many as one order may hold: the store sets a number, and there may be fewer left. */
export const mostPieces = ({ maxQty }: { maxQty?: number }, stock?: string): number =>
  Math.min(maxQty || Infinity, Number(stock) || Infinity);

/** Of a product by itself, or of each row of its price list. */
export const stocksOf = ({
  isPriceList,
  priceList = [],
  productQty,
}: Stocked): (string | undefined)[] =>
  isPriceList ? priceList.map(({ totalQuantity }) => totalQuantity) : [productQty];
