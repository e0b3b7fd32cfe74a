declare global {
  interface BusTopics {
    'price-req:sendPriceRequest': [uid: string];
    /** What to tell the customer, also when it failed. */
    'price-req:sendPriceRequestSuccess': [message: string];
  }
}
export {};
