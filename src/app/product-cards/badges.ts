import { type CardProduct, checkPdtStock, isBookedService } from './card-actions';

export interface Badge {
  /** As in `SHARED.not_available`. */
  label: string;
  tone: 'good' | 'bad';
}

/**
 * What a customer should know of a product before opening it, the weightiest first: a card has room for one, a row shows
 * them all. `left` is a stock that is worth a mention, else 0.
 */
export function createBadges(product: CardProduct, left: number): Badge[] {
  const isBought = !isBookedService(product);
  const badges: [boolean | undefined, Badge][] = [
    [product.inactiveByVendor, { label: 'SHARED.not_available', tone: 'bad' }],
    [isBought && checkPdtStock(product), { label: 'CO_PRODUCT_LIST.out_of_stock', tone: 'bad' }],
    [isBought && left > 0, { label: 'SHARED.qty_left_msg', tone: 'bad' }],
    [isBought && product.dealActive, { label: 'SHARED.limited_time_offer', tone: 'good' }],
  ];
  return badges.flatMap(([isShown, badge]) => (isShown ? badge : []));
}
