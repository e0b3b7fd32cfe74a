// What the phone hands to the Paytm checkout, and the store signs: both must name the same parameters.

export interface PaytmSettings {
  CHANNEL_ID: string;
  WEBSITE: string;
  INDUSTRY_TYPE_ID: string;
  /** "production", or Paytm's own place for tests. */
  ENVIRONMENT?: string;
}

export const paytmAddress = ({ ENVIRONMENT = 'production' }: PaytmSettings): string =>
  `https://${ENVIRONMENT === 'production' ? 'secure' : 'securestage'}.paytmpayments.com`;

export const paytmCallback = (orderId: string, settings: PaytmSettings): string =>
  `${paytmAddress(settings)}/theia/paytmCallback?ORDER_ID=${orderId}`;

export interface PaytmPayment {
  mid: string;
  /** The order's name at the gateway. */
  orderId: string;
  customerId: string;
  phoneNo: string;
  txnAmount: string;
}

export function paytmParameters(
  { mid, orderId, customerId, phoneNo, txnAmount }: PaytmPayment,
  settings: PaytmSettings,
): Record<string, string> {
  const { CHANNEL_ID, WEBSITE, INDUSTRY_TYPE_ID } = settings;
  return {
    MID: mid,
    ORDER_ID: orderId,
    CUST_ID: customerId,
    CHANNEL_ID,
    WEBSITE,
    INDUSTRY_TYPE_ID,
    TXN_AMOUNT: txnAmount,
    MOBILE_NO: phoneNo,
    CALLBACK_URL: paytmCallback(orderId, settings),
  };
}
