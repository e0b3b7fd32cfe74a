import type { ImageUpload } from '../core/image-upload';
import type { Product, ProductWithId } from './product';

declare global {
  interface BusTopics {
    'product-options:getAllProductOptions': [pid: string];
    'product-options:publishAllProductOptions': [options: ProductWithId[]];
    'product-options:deleteProductOption': [oid: string, pid: string];
    'product-options:deleteProductOptionSuccess': [heading: string, message: string];
    'product-options:deleteProductOptionFailure': [heading: string, message: string];
    'product-options:editProductOption': [
      changes: Partial<Product>,
      pid: string,
      oid: string,
      images: ImageUpload[],
      barcode: string,
      needToUpdateImages: boolean,
      opened: Product,
    ];
    'product-options:editSuccess': [heading: string, message: string];
    'product-options:editFailure': [heading: string, message: string];
    'product-options:getOptionData': [pid: string, oid: string];
    'product-options:publishOptionData': [option?: Product, siblings?: Product['options']];
  }
}
