import type { ProductWithId } from '../catalogue/product';

declare global {
  interface BusTopics {
    /** `status` is what the heart showed before the tap. */
    'wishlist:heartClicked': [productId: string, status: 'not_in_list' | 'in_list', index?: number];
    'wishlist:deleteProduct': [productId: string, index?: number];
    'wishlist:getWishlist': [];
    'wishlist:getAllWishlistProducts': [];
    'wishlist:allWishlistProducts': [products: ProductWithId[]];
  }
  interface StoredValues {
    /** The ids of the products on the signed-in customer's wishlist. */
    wishlistProducts: string[];
  }
}
