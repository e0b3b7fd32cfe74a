import type { UserAddress } from '../addresses/user-address';
import type { CommentImages, NewOrder, Order, OrderLine } from './order';

declare global {
  interface BusTopics {
    /** Confirmed by the store first. */
    'order:placeOrder': [
      products: OrderLine[],
      listOfCommentImages: CommentImages,
      address: UserAddress,
      paymentObj: Omit<NewOrder, 'products' | 'address'>,
    ];
    'order:orderSuccessfullyPlaced': [];
    /** Paid while it is placed. */
    'order:autoConfirmPlaceOrder': [
      products: OrderLine[],
      listOfCommentImages: CommentImages,
      address: UserAddress,
      paymentObj: Omit<NewOrder, 'products' | 'address'>,
      isCodAvailableForCoupon: boolean,
    ];
    /** An order that the staff make for a customer. */
    'order:placeOrderForUser': [order: Omit<Order, 'msgId'>];
    'order:placeOrderForUserSuccess': [];
    'order:placeOrderForUserFailure': [];
  }
}
