// The stock of products. It is stored as text: "0" means that nothing is left, and an empty text that the store doesn't count it.
import { isForSale } from '../../common/product-line.ts';
import { maxQuantity } from '../../common/stock.ts';
import { availableLines, isGift } from '../../common/available-lines.ts';
import { findVariant } from '../../common/variant.ts';
import type { Transaction } from '../db.ts';
import { isId } from '../calls/arguments.ts';
import type { Line, Order, Product } from '../records.ts';

/** The stock that an order has reserved of a product, or of the variant with this label (`weight`). */
export interface ReservedStock {
  path: string;
  weight?: string;
  quantity: number;
}

/**
 * Returns the path of a line's product or option; options are stored below their product. Undefined if the line names no valid
 * product.
 */
export function productPath({
  productId,
  parentProductId,
}: Pick<Line, 'parentProductId' | 'productId'>): string | undefined {
  if (!isId(productId)) return undefined;
  if (!parentProductId) return `products/${productId}`;
  return isId(parentProductId) ? `products/${parentProductId}/options/${productId}` : undefined;
}

const ORDER_TYPES_WITHOUT_STOCK = ['membership', 'subscription', 'quotation'];

/**
 * Checks whether everything is in stock. `take` then reserves it, and returns what it reserved. What the order had before
 * (`reservedBefore`) is restocked first.
 */
export async function prepareStockReservation(
  documents: Transaction,
  lines: Line[],
  reservedBefore: ReservedStock[] = [],
): Promise<{ enough: boolean; missing: Line[]; take: () => ReservedStock[] }> {
  const linesByPath = Map.groupBy(
    lines.filter(({ orderType }) => !ORDER_TYPES_WITHOUT_STOCK.includes(orderType ?? '')),
    productPath,
  );
  for (const { path } of reservedBefore) if (!linesByPath.has(path)) linesByPath.set(path, []);
  const reservedStock: ReservedStock[] = [];
  const missing: Line[] = [];
  const stockedProducts = await Promise.all(
    [...linesByPath].map(async ([path, productLines]) => {
      const productDoc = path === undefined ? undefined : await documents.get<Product>(path);
      const isAvailable = productDoc !== undefined && isForSale(productDoc.data);
      if (!isAvailable && !productLines.every(isGift)) missing.push(...productLines);
      const previousEntries = reservedBefore.filter((entry) => entry.path === path);
      const returned = productDoc ? changeStock(productDoc.data, previousEntries, 1) : {};
      const product = productDoc && { ...productDoc.data, ...returned };
      return {
        path,
        product,
        returned,
        packs: Map.groupBy(productLines, (line) => line.pack?.weight),
      };
    }),
  );
  for (const { path, product, packs } of stockedProducts) {
    if (!path || !product) continue;
    for (const [weight, packLines] of packs) {
      const quantity = packLines.reduce((sum, line) => sum + line.quantity, 0);
      const boughtQuantity =
        quantity - packLines.filter(isGift).reduce((sum, line) => sum + line.quantity, 0);
      const stock = stockOf(product, weight);
      if (stock === undefined && !packLines.every(isGift)) missing.push(...packLines);
      if (!stock) continue;
      if (boughtQuantity > maxQuantity({ stopWhenNoQty: product.stopWhenNoQty }, stock))
        missing.push(...packLines);
      reservedStock.push({ path, weight, quantity: Math.min(quantity, Number(stock)) });
    }
  }
  return {
    enough: missing.length === 0,
    missing,
    take() {
      for (const { path, product, returned } of stockedProducts) {
        if (!path || !product) continue;
        const newEntries = reservedStock.filter((entry) => entry.path === path);
        const changes = { ...returned, ...changeStock(product, newEntries, -1) };
        if (Object.keys(changes).length > 0) documents.update(path, changes);
      }
      return reservedStock;
    },
  };
}

/** Returns undefined if the product has no such variant. */
function stockOf(product: Product, weight: string | undefined): string | undefined {
  if (weight === undefined) return product.productQty ?? '';
  const row = findVariant(product.priceList, weight);
  return row && (row.totalQuantity ?? '');
}

/** Returns what an order reserved, without the units that turned out to be unavailable. */
export function excludeUnavailableStock(
  reservedStock: ReservedStock[],
  order: Order,
): ReservedStock[] {
  const orderLines = availableLines(order);
  return reservedStock.map((entry) => {
    const matchingLines = orderLines.filter(
      (line) => productPath(line) === entry.path && line.pack?.weight === entry.weight,
    );
    const units = matchingLines.reduce((sum, { quantity }) => sum + quantity, 0);
    return { ...entry, quantity: Math.min(entry.quantity, units) };
  });
}

/** Prepares to restock what an order reserved. Products that no longer exist are skipped. */
export async function prepareRestock(
  documents: Transaction,
  reservedStock: ReservedStock[],
): Promise<{ put: () => void }> {
  const products = await Promise.all(
    [...new Set(reservedStock.map(({ path }) => path))].map((path) => documents.get<Product>(path)),
  );
  return {
    put() {
      for (const product of products) {
        if (!product) continue;
        const productEntries = reservedStock.filter(({ path }) => path === product.path);
        documents.update(product.path, changeStock(product.data, productEntries, 1));
      }
    },
  };
}

function changeStock(
  product: Product,
  reservedStock: ReservedStock[],
  sign: 1 | -1,
): Partial<Product> {
  const { priceList, productQty } = product;
  const changeQuantity = (stock: string | undefined, isOwn: (entry: ReservedStock) => boolean) => {
    const quantity = reservedStock.filter(isOwn).reduce((sum, entry) => sum + entry.quantity, 0);
    return !stock || !quantity ? stock : String(Math.max(0, Number(stock) + sign * quantity));
  };
  const isSingle = ({ weight }: ReservedStock) => weight === undefined;
  const changes: Partial<Product> = {};
  if (reservedStock.some(isSingle)) changes.productQty = changeQuantity(productQty, isSingle);
  if (!reservedStock.every(isSingle)) {
    changes.priceList = priceList?.map((row) => ({
      ...row,
      ...(row.totalQuantity && {
        totalQuantity: changeQuantity(
          row.totalQuantity,
          ({ weight }) => findVariant(priceList, weight) === row,
        ),
      }),
    }));
  }
  return changes;
}
