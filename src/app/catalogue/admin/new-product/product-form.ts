import { type ImageUpload, placeholderImage } from '../../../core/image-upload';
import type { PriceListEntry } from '../../price-list-entry';
import type { Product } from '../../product';

/** What the form of a new product starts from, and what older records may lack. */
export const newProduct = (): Product => ({
  prodName: '',
  productQty: '',
  isPriceList: false,
  priceList: [],
  variantType: '',
  stopWhenNoQty: false,
  productCode: '',
  barcodeNo: '',
  barcode: '',
  hsnCode: '',
  color: {},
  searchKeywords: [],
  subscription: { isAllowed: false },
  deal: { isAllowed: false, start: { date: '', time: '' }, end: { date: '', time: '' } },
  filters: {},
  categories: [],
  brands: [],
  vendorId: '',
  status: true,
});

/** For a whole product: fills in the selling prices left empty, and what listings sort by, the lowest price and the largest discount. */
export function withDiscount(product: Product): Product {
  if (!product.isPriceList) {
    const { prodPrice = 0 } = product;
    const discountedPrice = product.discountedPrice ?? prodPrice;
    return { ...product, discountedPrice, discount: percentOff(prodPrice, discountedPrice) };
  }
  const priceList = (product.priceList ?? []).map((row) => ({
    ...row,
    discountedPrice: row.discountedPrice ?? row.price,
  }));
  return {
    ...product,
    priceList,
    discountedPrice: Math.min(...priceList.map((row) => row.discountedPrice)),
    discount: Math.max(...priceList.map((row) => percentOff(row.price, row.discountedPrice))),
  };
}

/** A selling price that only repeats the price was filled in by a save, and goes on following the price. */
export function asTyped(product: Product): Product {
  const { discountedPrice, isPriceList, priceList, prodPrice } = product;
  return {
    ...product,
    discountedPrice: isPriceList || discountedPrice === prodPrice ? undefined : discountedPrice,
    ...(priceList && {
      priceList: priceList.map((row) => ({
        ...row,
        discountedPrice: row.discountedPrice === row.price ? undefined : row.discountedPrice,
      })),
    }),
  };
}

const percentOff = (price: number, reduced: number): number =>
  price ? Math.round(((price - reduced) / price) * 10_000) / 100 : 0;

/** The first thing that keeps the product from being saved: a label of NEW_PRODUCT. */
export function faultOf(product: Product, newImages: ImageUpload[]): string | undefined {
  const { prodName, prodPrice, isPriceList, priceList = [], prodDesc, gst } = product;
  const { categories = [], brands = [], images = [], coverPic } = product;
  const isRowWhole = ({ weight, price, totalQuantity }: (typeof priceList)[number]) =>
    weight && price !== null && price >= 0 && totalQuantity !== '';
  const hasCover =
    (coverPic?.url && coverPic.url !== placeholderImage.url) ||
    newImages.some(({ cover }) => cover);

  if (!prodName) return 'please_enter_product_name';
  if (!isPriceList && !(prodPrice! > 0)) return 'please_enter_product_price';
  if (isPriceList && !(priceList.length > 0 && priceList.every(isRowWhole))) {
    return 'please_enter_all_variants_data_of_product';
  }
  // Price, stock and cart know a row by its label.
  if (isPriceList && new Set(priceList.map(({ weight }) => weight)).size < priceList.length) {
    return 'variants_need_own_labels';
  }
  if (!prodDesc) return 'please_enter_product_description';
  if (categories.length + brands.length === 0) return 'please_select_any_category_or_brand';
  if (images.length + newImages.length > 0 && !hasCover) {
    return 'please_make_any_one_image_as_cover_picture';
  }
  if (gst && gst > 100) return 'value_must_be_less_than_100';
  return undefined;
}

/** What was changed since the record was read, so that an order's new stock and the like aren't written over. */
export function changedFields(before: Product, after: Product): Partial<Product> {
  const isChanged = ([field, value]: [string, unknown]) =>
    JSON.stringify(value) !== JSON.stringify(before[field as keyof Product]);
  const changes: Partial<Product> = Object.fromEntries(Object.entries(after).filter(isChanged));
  if (changes.priceList) {
    changes.priceList = changes.priceList.map((row) => {
      const { totalQuantity, ...terms } = row;
      const old = before.priceList?.find(({ weight }) => weight === row.weight);
      // Without it, the row keeps the stock that the store has by then.
      return old?.totalQuantity === totalQuantity ? (terms as PriceListEntry) : row;
    });
  }
  return changes;
}

/** The addresses of the pictures that were taken off the record since it was read. */
export const removedImages = ({ images = [] }: Product, after: Product): string[] =>
  images.filter((image) => !after.images?.includes(image)).map(({ url }) => url);
