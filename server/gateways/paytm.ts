import { type PaytmSettings, paytmParameters } from '../../common/paytm.ts';
import { id, record, text } from '../functions/arguments.ts';
import { owner } from '../functions/callers.ts';
import { CallError, type StoreFunction } from '../functions/function.ts';
import { read } from '../records.ts';
import { checksumFor, isChecksumOf } from './paytm-checksum.ts';
import type { Provider } from './provider.ts';

const usual: PaytmSettings = { CHANNEL_ID: 'WAP', WEBSITE: 'DEFAULT', INDUSTRY_TYPE_ID: 'Retail' };

/** Signs what the phone hands to the checkout. */
const getCheckSumApi: StoreFunction = async (host, argument, caller) => {
  const asked = record(argument);
  const { uid } = await owner(host, caller, asked['customerId']);
  const [{ active, merchantId: mid }, { key }, { paytm: settings }] = await Promise.all([
    read<{ active: boolean; merchantId: string }>(host.db, 'payment/paytm'),
    read<{ key: string }>(host.db, 'paymentSecrets/paytm'),
    read<{ paytm: Partial<PaytmSettings> }>(host.db, 'settings/environment'),
  ]);
  if (!active || !mid || !key) throw new CallError('internal', 'Paytm is not set up.');
  const payment = {
    mid,
    orderId: id(asked['orderId'], 'The order'),
    customerId: uid,
    phoneNo: text(asked['phoneNo'] ?? '', 'The phone number'),
    txnAmount: text(asked['txnAmount'], 'The amount'),
  };
  return { mid, checksum: checksumFor(paytmParameters(payment, { ...usual, ...settings }), key) };
};

export const paytm: Provider = {
  reference: 'ORDERID',
  isGuessable: true,
  functions: { getCheckSumApi },
  sandbox: {
    raw: (id, { amount, status }) => ({
      ORDERID: id,
      TXNID: `txn_sandbox_${id}`,
      TXNAMOUNT: amount.toFixed(2),
      STATUS: status === 'paid' ? 'TXN_SUCCESS' : 'TXN_FAILURE',
    }),
    async bill(asked, db) {
      const { CHECKSUMHASH = '', ENVIRONMENT: _, ...parameters } = asked;
      const { key } = await read<{ key: string }>(db, 'paymentSecrets/paytm');
      const amount = Number(parameters['TXN_AMOUNT']);
      const reference = parameters['ORDER_ID'];
      if (!key || !reference || !(amount > 0)) return undefined;
      // It takes rupees only.
      const bill = { amount, currency: 'INR', reference };
      return isChecksumOf(CHECKSUMHASH, parameters, key) ? bill : undefined;
    },
    refused: (ORDERID, RESPMSG) => ({ STATUS: 'TXN_FAILURE', ORDERID, RESPMSG }),
  },
};
