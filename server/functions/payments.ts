import { type PaytmSettings, paytmParameters } from '../../common/paytm.ts';
import type { Caller, Host } from '../host.ts';
import { checksumFor } from '../hosts/paytm-checksum.ts';
import { pay, type PayAnswer, payOnline, takeWalletPart } from '../orders/pay.ts';
import { isSoldAt, placeCashOrder } from '../orders/place.ts';
import { isGateway } from '../orders/proof.ts';
import { type Order, read } from '../records.ts';
import { id, isRecord, number, record, text } from './arguments.ts';
import { owner, signedIn } from './callers.ts';
import { CallError } from './function.ts';

/** Cash on delivery for an order that the store has confirmed. */
export async function paymentWithCash(host: Host, argument: unknown, caller: Caller) {
  const { uid } = await signedIn(host, caller);
  return pay(host, uid, record<Order>(argument, 'The order'), 'cash');
}

/** Cash on delivery for an order that isn't written yet. */
export async function ac_paymentWithCash(host: Host, argument: unknown, caller: Caller) {
  const { uid } = await signedIn(host, caller);
  return placeCashOrder(host, uid, record<Order>(argument, 'The order'));
}

/** Asked before a payment, so that nobody pays for an order that the store would refuse. */
export async function ac_checkTotal(host: Host, argument: unknown, caller: Caller) {
  const { uid } = await signedIn(host, caller);
  return { status: await isSoldAt(host, uid, record<Order>(argument, 'The order')) };
}

/** Wallet and cashback cover the whole order. */
export async function completePaymentWithWallet(host: Host, argument: unknown, caller: Caller) {
  const { uid } = await signedIn(host, caller);
  return pay(host, uid, record<Order>(argument, 'The order'), 'wallet');
}

/** A gateway has taken the money, or so the phone says. */
export async function saveOrderPaymentDetails(
  host: Host,
  argument: unknown,
  caller: Caller,
): Promise<PayAnswer> {
  const { uid } = await signedIn(host, caller);
  const { order, mode, txnRes } = record(argument);
  if (!isGateway(mode) || !isRecord(txnRes)) {
    throw new CallError('invalid-argument', 'The payment is missing or wrong.');
  }
  return payOnline(host, uid, record<Order>(order, 'The order'), mode, txnRes);
}

export const ac_saveOrderPaymentDetails = saveOrderPaymentDetails;

/** The wallet's part of an order that was paid by a transfer. */
export async function updateUserWalletAmount(host: Host, argument: unknown, caller: Caller) {
  const asked = record(argument);
  const { uid } = await owner(host, caller, asked['userId']);
  await takeWalletPart(host, uid, asked);
  return null;
}

const PAYTM: PaytmSettings = { CHANNEL_ID: 'WAP', WEBSITE: 'DEFAULT', INDUSTRY_TYPE_ID: 'Retail' };

/** Signs what the phone hands to the Paytm checkout. */
export async function getCheckSumApi(host: Host, argument: unknown, caller: Caller) {
  const asked = record(argument);
  const { uid } = await owner(host, caller, asked['customerId']);
  const [{ active, merchantId: mid }, { key }, { paytm }] = await Promise.all([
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
  return { mid, checksum: checksumFor(paytmParameters(payment, { ...PAYTM, ...paytm }), key) };
}

/** Charges a card once for each source. */
export async function payWithStripe(host: Host, argument: unknown, caller: Caller) {
  await signedIn(host, caller);
  const asked = record(argument);
  const hundredths = Math.round(number(asked['amount'], 'The amount'));
  const currency = text(asked['currency'], 'The currency');
  if (hundredths <= 0) throw new CallError('invalid-argument', 'The amount is missing or wrong.');
  const charge = await host.gateways.stripe.charge(
    id(asked['token'], 'The card'),
    hundredths / 100,
    currency,
  );
  if (!charge.paid) return { status: 'failed' };
  const { status } = charge.raw;
  return { status: 'success', txnRes: { id: charge.id, amount: hundredths, currency, status } };
}

export async function createOrderCashfree(host: Host, argument: unknown, caller: Caller) {
  const asked = record(argument);
  const { uid } = await owner(host, caller, asked['userId']);
  const amount = number(asked['orderAmnt'], 'The amount');
  if (amount <= 0) throw new CallError('invalid-argument', 'The amount is missing or wrong.');
  const { id: order_id, page } = await host.gateways.cashfree.createOrder(amount, uid);
  return { payment_link: page, order_id };
}

export async function getOrderDetailsCashfree(host: Host, argument: unknown, caller: Caller) {
  await signedIn(host, caller);
  const reference = id(record(argument)['cashfreeOrderId'], 'The order');
  const { raw } = await host.gateways.cashfree.payment(reference);
  const { order_status, cf_order_id, created_at, order_id, order_amount } = raw;
  return { order_status, cf_order_id, created_at, order_id, order_amount };
}
