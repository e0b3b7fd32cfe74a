import { toLocalTime } from '../../../common/clock.ts';
import {
  type PriceSlab,
  type Deal,
  type PersonalOffer,
  dealDiscount,
  dealTimes,
  personalPrice,
  piecesPerPack,
} from '../../../common/line-price.ts';
import { isSoldOut } from '../../../common/stock.ts';
import type { PriceListEntry } from './price-list-entry';
import type { Product, ProductWithId } from './product';

/** A product with the data that product cards show to this customer. */
export interface DisplayProduct extends ProductWithId {
  /** The product's quantity in the cart, and the id of its cart line; 0 and empty if it isn't in the cart. */
  cartQty: number;
  cartId: string;
  isWishlisted: boolean;
  /** Whether a limited-time deal is running. */
  dealActive?: boolean;
}

/** The product data that a card needs. Cart and wishlist are read separately. */
export type CardProduct = ProductWithId & Pick<DisplayProduct, 'dealActive'>;

/** The running deal of a product, as this customer gets it. All fields are missing if there is none. */
export interface ActiveDeal {
  /** The time left, such as "50:05:03". */
  dealTime?: string;
  /** In per cent. */
  discount?: number;
}

/** The region and vendor to which a customer's catalogue is limited; empty means no limit. */
export interface RegionScope {
  regionId: string;
  vendorId: string;
}

const twoDigits = (number: number) => String(number).padStart(2, '0');

/** Formats a duration as hours, minutes and seconds, such as "50:05:03". */
export function formatTimeLeft(milliseconds: number): string {
  const seconds = Math.floor(milliseconds / 1000);
  const minutes = Math.floor(seconds / 60);
  return `${Math.floor(minutes / 60)}:${twoDigits(minutes % 60)}:${twoDigits(seconds % 60)}`;
}

export function findRunningDeal(
  deal: Deal | undefined,
  uid: string | undefined,
  now: Date,
  zone?: string,
): ActiveDeal {
  const discount = dealDiscount(deal, uid, now, zone);
  if (!deal || discount === undefined) return {};
  const [, end] = dealTimes(deal, zone);
  return { discount, dealTime: formatTimeLeft(end - toLocalTime(now, zone)) };
}

export type Prices = Pick<Product, 'prodPrice' | 'discountedPrice' | 'priceList' | 'priceSlabs'>;

/**
 * Returns what this customer pays for a product without its deal. Subscriptions have these prices, because they run much longer
 * than a deal.
 */
export function calculatePricesWithoutDeal(product: Product, isRetailer: boolean): Prices {
  const { retailDiscount, retailDiscountType } = product;
  return calculatePersonalPrices(product, { retailDiscount, retailDiscountType }, isRetailer);
}

/** Returns the prices of a product, or of each variant in its price list, for this customer. */
export function calculatePersonalPrices(
  product: Product,
  offer: PersonalOffer,
  isRetailer: boolean,
): Prices {
  /** Calculates a unit's selling price. For packs with a price per piece, a fixed discount applies to the whole pack. */
  const getSellingPrice = (fullPrice: number, reducedPrice?: number, label = '') => {
    const pieces = piecesPerPack(product, label);
    // A selling price of 0 means that there is no discounted price, as in the cart.
    const packPrice = { price: (reducedPrice || fullPrice) * pieces, mrpPrice: fullPrice * pieces };
    return personalPrice(packPrice, offer, isRetailer).price / pieces;
  };
  const quantityPrices = product.priceSlabs && {
    priceSlabs: personalizePriceSlabs(product.priceSlabs, getSellingPrice),
  };
  if (product.isPriceList) {
    const personalizeRow = (row: PriceListEntry) => ({
      ...row,
      discountedPrice: getSellingPrice(row.price, row.discountedPrice, row.weight),
    });
    return { priceList: product.priceList?.map(personalizeRow), ...quantityPrices };
  }
  const { prodPrice = 0, discountedPrice } = product;
  return {
    prodPrice,
    discountedPrice: getSellingPrice(prodPrice, discountedPrice),
    ...quantityPrices,
  };
}

function personalizePriceSlabs(
  slabs: NonNullable<Product['priceSlabs']>,
  getSellingPrice: (fullPrice: number, reducedPrice?: number, label?: string) => number,
): Product['priceSlabs'] {
  const personalizeSlabs = (prices: PriceSlab[] = [], label?: string) =>
    prices.map((slab) => ({ ...slab, price: getSellingPrice(slab.mrp, slab.price, label) }));
  const variants = Object.entries(slabs.variantSlabs ?? {});
  return {
    ...slabs,
    singleSlabs: personalizeSlabs(slabs.singleSlabs),
    variantSlabs: Object.fromEntries(
      variants.map(([label, prices]) => [label, personalizeSlabs(prices, label)]),
    ),
  };
}

/** Returns the stock if it is low enough to mention (at most `limit`), otherwise 0. */
export function lowStockCount(product: Product, limit: number, row = 0): number {
  const stock = product.isPriceList ? product.priceList?.[row]?.totalQuantity : product.productQty;
  const left = isSoldOut(product, stock) ? 0 : Number(stock);
  return left > 0 && left <= limit ? left : 0;
}
