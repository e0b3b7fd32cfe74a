import { goodsValue, rounded } from '../../../../../common/money.ts';
import type { StoredOrder } from '../../order';

/** The pieces that the staff have counted, by the line's position. */
export type PieceCounts = Record<number, number>;

/** An order with the prices of what has been counted. Everything else that it costs stays as it is. */
export function withPieceCounts(order: StoredOrder, counts: PieceCounts): StoredOrder {
  const products = order.products.map((line, position) => {
    const totalPieces = counts[position];
    const perPiece = line.pack?.perPcPrice;
    if (!totalPieces || perPiece === undefined) return line;
    return { ...line, totalPieces, price: rounded(totalPieces * perPiece) };
  });
  const isTaxed = order.defaultGst > 0;
  const rise = goodsValue(products, isTaxed) - goodsValue(order.products, isTaxed);
  if (rise === 0) return order;
  const { details } = order.payment;
  const cash = details?.amount;
  return {
    ...order,
    products,
    // An order that the staff have made says by itself what is to be paid in cash.
    ...(cash !== undefined && {
      payment: { ...order.payment, details: { ...details, amount: rounded(cash + rise) } },
    }),
    totalMrp: rounded(order.totalMrp + rise),
    productsPrice: rounded(order.productsPrice + rise),
    totalAmountToPaid: rounded(order.totalAmountToPaid + rise),
  };
}
