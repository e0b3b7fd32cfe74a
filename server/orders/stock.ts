// The stock of products. It is stored as text: "0" means that nothing is left, and an empty text that the store doesn't count it.
import { maxQuantity } from '../../common/stock.ts';
import { availableLines } from '../../common/available-lines.ts';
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

/** Gifts are optional: if one is sold out, the order is placed without it. */
const isGift = ({ orderType }: Line) => orderType === 'free';

const ORDER_TYPES_WITHOUT_STOCK = ['membership', 'subscription', 'quotation'];

/**
 * Checks whether everything is in stock. `take` then reserves it, and returns what it reserved. What the order `held` before is
 * restocked first.
 */
export async function prepareStockReservation(
  documents: Transaction,
  lines: Line[],
  held: ReservedStock[] = [],
): Promise<{ enough: boolean; missing: Line[]; take: () => ReservedStock[] }> {
  const wanted = Map.groupBy(
    lines.filter(({ orderType }) => !ORDER_TYPES_WITHOUT_STOCK.includes(orderType ?? '')),
    productPath,
  );
  for (const { path } of held) if (!wanted.has(path)) wanted.set(path, []);
  const taken: ReservedStock[] = [];
  const missing: Line[] = [];
  const shelves = await Promise.all(
    [...wanted].map(async ([path, same]) => {
      const found = path === undefined ? undefined : await documents.get<Product>(path);
      if ((!found || found.data.status === false) && !same.every(isGift)) missing.push(...same);
      const own = held.filter((entry) => entry.path === path);
      const returned = found ? changeStock(found.data, own, 1) : {};
      const product = found && { ...found.data, ...returned };
      return { path, product, returned, packs: Map.groupBy(same, (line) => line.pack?.weight) };
    }),
  );
  for (const { path, product, packs } of shelves) {
    if (!path || !product) continue;
    for (const [weight, same] of packs) {
      const quantity = same.reduce((sum, line) => sum + line.quantity, 0);
      const bought = quantity - same.filter(isGift).reduce((sum, line) => sum + line.quantity, 0);
      const stock = stockOf(product, weight);
      if (stock === undefined && !same.every(isGift)) missing.push(...same);
      if (!stock) continue;
      if (bought > maxQuantity({ stopWhenNoQty: product.stopWhenNoQty }, stock))
        missing.push(...same);
      taken.push({ path, weight, quantity: Math.min(quantity, Number(stock)) });
    }
  }
  return {
    enough: missing.length === 0,
    missing,
    take() {
      for (const { path, product, returned } of shelves) {
        if (!path || !product) continue;
        const own = taken.filter((entry) => entry.path === path);
        const changes = { ...returned, ...changeStock(product, own, -1) };
        if (Object.keys(changes).length > 0) documents.update(path, changes);
      }
      return taken;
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
export function excludeUnavailableStock(taken: ReservedStock[], order: Order): ReservedStock[] {
  const there = availableLines(order);
  return taken.map((entry) => {
    const same = there.filter(
      (line) => productPath(line) === entry.path && line.pack?.weight === entry.weight,
    );
    const units = same.reduce((sum, { quantity }) => sum + quantity, 0);
    return { ...entry, quantity: Math.min(entry.quantity, units) };
  });
}

/** Prepares to restock what an order reserved. Products that no longer exist are skipped. */
export async function prepareRestock(
  documents: Transaction,
  taken: ReservedStock[],
): Promise<{ put: () => void }> {
  const products = await Promise.all(
    [...new Set(taken.map(({ path }) => path))].map((path) => documents.get<Product>(path)),
  );
  return {
    put() {
      for (const product of products) {
        if (!product) continue;
        const own = taken.filter(({ path }) => path === product.path);
        documents.update(product.path, changeStock(product.data, own, 1));
      }
    },
  };
}

function changeStock(product: Product, taken: ReservedStock[], sign: 1 | -1): Partial<Product> {
  const { priceList, productQty } = product;
  const after = (stock: string | undefined, isOwn: (entry: ReservedStock) => boolean) => {
    const quantity = taken.filter(isOwn).reduce((sum, entry) => sum + entry.quantity, 0);
    return !stock || !quantity ? stock : String(Math.max(0, Number(stock) + sign * quantity));
  };
  const isSingle = ({ weight }: ReservedStock) => weight === undefined;
  const changes: Partial<Product> = {};
  if (taken.some(isSingle)) changes.productQty = after(productQty, isSingle);
  if (!taken.every(isSingle)) {
    changes.priceList = priceList?.map((row) => ({
      ...row,
      ...(row.totalQuantity && {
        totalQuantity: after(
          row.totalQuantity,
          ({ weight }) => findVariant(priceList, weight) === row,
        ),
      }),
    }));
  }
  return changes;
}
