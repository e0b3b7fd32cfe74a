declare global {
  interface BusTopics {
    'user:setPaytmNo': [paytmNo: string];
    'user:setPaytmNoSuccess': [];
    'user:setPhonePeNo': [phonepeNo: string];
    'user:setPhonePeNoSuccess': [];
    'user:setUpiId': [upiId: string];
    'user:setUpiIdSuccess': [];
  }
}
export {};
