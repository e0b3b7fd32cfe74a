import { newProduct } from './admin/new-product/product-form';
import { mergeChanges } from '../core/data/merge';
import { productMergeRules, withSellingPrices } from './price-list';
import type { Product } from './product';

const row = (price: number, discountedPrice: number | null = null) => ({
  weight: '1 kg',
  price,
  discountedPrice: discountedPrice!,
  totalQuantity: '9',
});
const list = (...priceList: ReturnType<typeof row>[]) => ({ isPriceList: true, priceList });

it.each<[string, Partial<Product>, lowest: number, discount: number]>([
  ['no selling price', { prodPrice: 250 }, 250, 0],
  ['a lower selling price', { prodPrice: 120, discountedPrice: 90 }, 90, 25],
  ['a higher selling price', { prodPrice: 120, discountedPrice: 130 }, 130, -8.33],
  ['several variants', list(row(100, 90), row(200, 150)), 90, 25],
  ['a variant without a selling price', list(row(80)), 80, 0],
  ['a free variant', list(row(0), row(100, 50)), 0, 50],
])(
  'calculates the lowest price and the largest discount for %s',
  (_, fields, discountedPrice, discount) => {
    const product = withSellingPrices({ ...newProduct(), ...fields });
    expect(product).toMatchObject({ discountedPrice, discount });
    expect(product.priceList?.every((entry) => entry.discountedPrice !== null)).toBe(true);
  },
);

it('merges changes to a price list with those that others have saved meanwhile', () => {
  const kilo = { ...row(80, 80), weight: '1 kg' };
  const half = { ...kilo, weight: '500 g' };
  const quarter = { ...kilo, weight: '250 g' };
  const packs = [kilo, half, quarter];
  const added = { ...kilo, weight: '2 kg' };
  // Meanwhile, others have raised the price of the 1 kg pack, sold some 500 g packs, and replaced the 250 g pack with a 2 kg one.
  const stored = [
    { ...kilo, price: 90 },
    { ...half, totalQuantity: '2', barcode: 'half.png' },
    added,
  ];
  const rows = [{ ...kilo, totalQuantity: '20' }, { ...half, price: 45 }, quarter];
  const merged = (mine: Product['priceList'], now: Product['priceList']) =>
    mergeChanges({ priceList: packs }, { priceList: mine }, { priceList: now }, productMergeRules);
  expect(merged(rows, stored)['priceList']).toEqual([
    { ...kilo, price: 90, totalQuantity: '20' },
    { ...half, price: 45, totalQuantity: '2', barcode: 'half.png' },
    added,
  ]);
  const mine = { ...kilo, weight: '5 kg' };
  expect(merged([kilo, mine], packs)['priceList']).toEqual([kilo, mine]);
});
