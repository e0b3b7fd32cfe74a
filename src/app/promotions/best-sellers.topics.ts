declare global {
  interface BusTopics {
    'best-sellers:getBestSellersForShopCategory': [];
  }
}
export {};
