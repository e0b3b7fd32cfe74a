import type { EditRules } from '../core/data/edit';
import { ChangedMeanwhileError } from '../core/data/merge';
import type { Product } from './product';

/** For a whole product: fills in the selling prices left empty, and what listings sort by, the lowest price and the largest discount. */
export function withSellingPrices(product: Product): Product {
  if (!product.isPriceList) {
    const { prodPrice = 0 } = product;
    const discountedPrice = product.discountedPrice ?? prodPrice;
    const discount = percentOff(prodPrice, discountedPrice);
    return { ...product, prodPrice, discountedPrice, discount };
  }
  const priceList = (product.priceList ?? []).map((row) => {
    // Left empty where customers ask for the price.
    const price = row.price ?? 0;
    return { ...row, price, discountedPrice: row.discountedPrice ?? price };
  });
  return {
    ...product,
    priceList,
    discountedPrice: Math.min(...priceList.map((row) => row.discountedPrice)),
    discount: Math.max(...priceList.map((row) => percentOff(row.price, row.discountedPrice))),
  };
}

const percentOff = (price: number, reduced: number): number =>
  price ? Math.round(((price - reduced) / price) * 10_000) / 100 : 0;

/** How two people's changes to one product go together. */
export const productMergeRules: EditRules = {
  together: [
    ['isPriceList', 'prodPrice', 'discountedPrice'],
    ['isPriceList', 'variantType', 'priceList'],
    // of a row
    ['price', 'discountedPrice'],
    ['retailDiscount', 'retailDiscountType'],
    // of a deal
    ['start', 'end', 'discount'],
  ],
  counted: ['productQty', 'totalQuantity'],
  keys: ['weight', 'url'],
  whole: ['color', 'coverPic'],
  derived(record) {
    const product = record as Product;
    // Between them, two people may have taken all rows off; a product on a list needs one.
    if (product.isPriceList && !product.priceList?.length) throw new ChangedMeanwhileError();
    const { discountedPrice, discount } = withSellingPrices(product);
    return { discountedPrice, discount };
  },
};
