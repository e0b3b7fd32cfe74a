import type { PriceRow } from '../../../common/line-price.ts';
import type { StoredImage } from '../core/forms/image-upload';

/**
 * A variant of a product, such as a pack, size or weight, with its own prices and stock. If the variants are "pieces", the prices
 * are for one piece.
 */
export interface PriceListEntry extends PriceRow {
  /** Shown instead of `weight` if the variants are "pieces". */
  name?: string;
  /** The stock; "0" means sold out. */
  totalQuantity: string;
  shippingWeight?: number | null;
  /** The price at which the store buys the variant. */
  purchasePrice?: number | null;
  sku?: string;
  barcodeNo?: string;
  /** URL of a picture of the barcode; may be empty. */
  barcode?: string;
  images?: StoredImage[];
}
