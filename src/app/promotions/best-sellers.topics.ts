import type { ProductRecord } from '../catalogue/product';
import type { BestSellerChoice, BestSellerEntry } from './best-seller';

declare global {
  interface BusTopics {
    'best-sellers:getBestSellers': [];
    /** Again after each change, until "best-sellers:removeSubscriptions". */
    'best-sellers:publishBestSellers': [products: BestSellerEntry[]];
    'best-sellers:getBestSellersForShopCategory': [];
    /** Again after each change. */
    'best-sellers:publishBestSellersForShopCategory': [products: BestSellerEntry[]];
    'best-sellers:noBestSellers': [];
    'best-sellers:removeSubscriptions': [];

    'best-sellers:getBestSellersActiveStatus': [];
    'best-sellers:publishBestSellersActiveStatus': [feature?: { isActive: boolean }];
    'best-sellers:changeBestSellersStatus': [isActive: boolean];
    'best-sellers:changeBestSellersStatusSuccess': [];

    'best-sellers:addBestSellerProduct': [product: ProductRecord];
    'best-sellers:addBestSellerProductSuccess': [id: string];
    'best-sellers:maxProductsinBestSellers': [];
    'best-sellers:deleteBestSellerProduct': [id: string];
    'best-sellers:deleteBestSellerProductSuccess': [];

    'best-sellers:getProductsForBestSellers': [];
    'best-sellers:loadMoreProductsForBestSellers': [];
    'best-sellers:loadPreviousProductsForBestSellers': [];
    /** One page; the first comes with its length. */
    'best-sellers:publishProductsForBestSellers': [products: BestSellerChoice[], count?: number];
    'best-sellers:noProductsAvailable': [];
    'best-sellers:productsForBestSellersLimitReached': [];
    'best-sellers:previousProductsForBestSellersLimitReached': [];
  }
}
