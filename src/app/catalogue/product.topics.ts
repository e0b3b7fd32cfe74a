import type { ImageUpload } from '../core/image-upload';
import type { Product } from './product';

declare global {
  interface BusTopics {
    /** `barcode`: a new picture, or empty. */
    'product:addProduct': [product: Product, images: ImageUpload[], barcode: string, id?: string];
    'product:addSuccess': [heading: string, message: string];
    'product:addFailure': [heading: string, message: string];
    'product:editProduct': [
      changes: Partial<Product>,
      id: string,
      images: ImageUpload[],
      barcode: string,
      needToUpdateImages: boolean,
      opened: Product,
    ];
    'product:editSuccess': [heading: string, message: string];
    'product:editFailure': [heading: string, message: string];
    'product:deleteProduct': [id: string];
    'product:deleteSuccess': [heading: string, message: string];
    'product:deleteFailure': [heading: string, message: string];
    'product:makeProductCopiesSuccess': [];
    'product:makeProductCopiesFailure': [];
  }
}
