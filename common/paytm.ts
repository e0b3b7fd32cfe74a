// The parameters for Paytm's checkout. The phone sends them and the server signs them, so both need the same ones.

export interface PaytmSettings {
  CHANNEL_ID: string;
  WEBSITE: string;
  INDUSTRY_TYPE_ID: string;
  /** "production", or any other value for Paytm's test environment. */
  ENVIRONMENT?: string;
}

export const paytmBaseUrl = ({ ENVIRONMENT = 'production' }: PaytmSettings): string =>
  `https://${ENVIRONMENT === 'production' ? 'secure' : 'securestage'}.paytmpayments.com`;

export const paytmCallbackUrl = (orderId: string, settings: PaytmSettings): string =>
  `${paytmBaseUrl(settings)}/theia/paytmCallback?ORDER_ID=${orderId}`;

export interface PaytmPayment {
  mid: string;
  /** The order's ID at the gateway. */
  orderId: string;
  customerId: string;
  phoneNo: string;
  txnAmount: string;
}

export function paytmParameters(
  { mid, orderId, customerId, phoneNo, txnAmount }: PaytmPayment,
  settings: PaytmSettings,
) {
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
    CALLBACK_URL: paytmCallbackUrl(orderId, settings),
  };
}
