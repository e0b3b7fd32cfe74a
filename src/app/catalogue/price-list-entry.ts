import type { PriceRow } from '../../../common/line-price.ts';
import type { StoredImage } from '../core/forms/image-upload';

/** A pack, size or weight of a product, with its own prices and stock. For "pieces" the prices are for one piece. */
export interface PriceListEntry extends PriceRow {
  /** Shown in place of `weight` for "pieces". */
  name?: string;
  /** The stock; "0" means none left. */
  totalQuantity: string;
  shippingWeight?: number | null;
  /** What the store pays. */
  purchasePrice?: number | null;
  sku?: string;
  barcodeNo?: string;
  /** The address of a picture, or empty. */
  barcode?: string;
  images?: StoredImage[];
}
