import { lineName, packText } from '../../../common/line-name.ts';
import { availableLines, isPackedWithOrder } from '../../../common/available-lines.ts';
import type { StoredImage } from '../core/forms/image-upload';
import type { Order } from './order';

/** How much of a product one order needs. */
export interface OrderQuantity {
  orderId: number | null;
  quantity: number;
  /** The pack size, for products that are sold in packs. */
  weight?: string;
}

export interface ProductToDeliver {
  productId: string;
  name: string;
  img?: Partial<StoredImage>;
  quantityPerOrder: OrderQuantity[];
}

/** Returns the products that still have to be sent, in the sequence in which they first appear in `orders`. */
export function productsToDeliver(orders: Order[]): ProductToDeliver[] {
  const products = new Map<string, ProductToDeliver>();
  for (const order of orders) {
    const { orderId, status } = order;
    if (status !== 'Pending' && status !== 'Confirmed') continue;
    for (const line of order.products) {
      if (!isPackedWithOrder(order, line)) continue;
      const { productId, img, quantity } = line;
      const name = lineName(line);
      const product = products.get(productId) ?? { productId, name, img, quantityPerOrder: [] };
      product.quantityPerOrder.push({ orderId, quantity, weight: packText(line) });
      products.set(productId, product);
    }
  }
  return [...products.values()];
}

/** Returns the order without its unavailable units. */
export const omitUnavailableUnits = <O extends Order>(order: O): O => ({
  ...order,
  products: availableLines(order),
});

export const calcTotalQtyPerOrder = (quantities: OrderQuantity[]): number =>
  quantities.reduce((total, { quantity }) => total + quantity, 0);

/** Returns how many units of each pack size are needed. */
export function getVariantsQty(quantities: OrderQuantity[]): { weight: string; qty: number }[] {
  const totals = new Map<string, number>();
  for (const { quantity, weight } of quantities) {
    if (weight) totals.set(weight, (totals.get(weight) ?? 0) + quantity);
  }
  return Array.from(totals, ([weight, qty]) => ({ weight, qty }));
}
