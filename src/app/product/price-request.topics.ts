import type { PriceRequest } from './price-request';

declare global {
  interface BusTopics {
    'price-req:sendPriceRequest': [uid: string];
    /** What to tell the customer, also when it failed. */
    'price-req:sendPriceRequestSuccess': [message: string];

    /** Follows all requests, newest first. */
    'price-req:getAllPriceRequests': [];
    'price-req:publishAllPriceRequests': [requests: PriceRequest[]];
    'price-req:removePriceRequestsSubs': [];

    'price-req:rejectPriceRequest': [uid: string];
    'price-req:rejectPriceRequestSuccess': [];
    'price-req:acceptPriceRequest': [uid: string];
    /** What to tell the staff, also when it failed. */
    'price-req:acceptPriceRequestSuccess': [message: string];

    /** Asks the store for its price of so many of a product, in the customer's conversation. */
    'price-req:requestForQuote': [productName: string, quantity: number, uid: string];
    'price-req:requestForQuoteSuccess': [];
  }
}
