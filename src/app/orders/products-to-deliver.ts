import type { StoredImage } from '../core/image-upload';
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
  for (const { orderId, status, products: lines } of orders) {
    if (status !== 'Pending' && status !== 'Confirmed') continue;
    for (const { productId, name, img, orderType, quantity, pack } of lines) {
      if (orderType === 'membership') continue;
      const product = products.get(productId) ?? { productId, name, img, quantityPerOrder: [] };
      product.quantityPerOrder.push({ orderId, quantity, weight: pack?.weight });
      products.set(productId, product);
    }
  }
  return [...products.values()];
}

export const calcTotalQtyPerOrder = (parts: OrderQuantity[]): number =>
  parts.reduce((total, { quantity }) => total + quantity, 0);
