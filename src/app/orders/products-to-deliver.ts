import { lineName, packText } from '../../../common/line-name.ts';
import { isPackedWithOrder, suppliedLines } from '../../../common/supplied-lines.ts';
import type { StoredImage } from '../core/forms/image-upload';
import type { Order } from './order';

/** What one order needs of a product. */
export interface OrderQuantity {
  orderId: number | null;
  quantity: number;
  /** The pack's, for products that are sold in packs. */
  weight?: string;
}

export interface ProductToDeliver {
  productId: string;
  name: string;
  img?: Partial<StoredImage>;
  quantityPerOrder: OrderQuantity[];
}

/** The goods that still wait to be sent, by product, in the order in which the given orders name them. */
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

/** The order without the units that the store doesn't have. */
export const withAvailableUnits = <O extends Order>(order: O): O => ({
  ...order,
  products: suppliedLines(order),
});

export const calcTotalQtyPerOrder = (parts: OrderQuantity[]): number =>
  parts.reduce((total, { quantity }) => total + quantity, 0);
