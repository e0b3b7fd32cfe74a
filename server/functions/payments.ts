import { gatewayDefinitions } from '../gateways/all.ts';
import { findConfirmedPayment, parseClaim } from '../gateways/confirmed-payment.ts';
import type { Caller, Host } from '../host.ts';
import { chooseTime } from '../orders/chosen-time.ts';
import {
  payByTransfer as payOrderByTransfer,
  type PaymentResult,
  payOffline,
  payOnline,
  type Transfer,
} from '../orders/pay.ts';
import { checkNewOrder, placeOrder } from '../orders/place.ts';
import type { Order } from '../records.ts';
import { expectId, expectRecord, expectText } from '../calls/arguments.ts';
import { expectSignedIn, permissionDenied } from '../calls/callers.ts';

/** Cash on delivery for an order that the store has confirmed. */
export async function paymentWithCash(host: Host, argument: unknown, caller: Caller) {
  const { uid } = await expectSignedIn(host, caller);
  return payOffline(host, uid, expectRecord<Order>(argument, 'The order'), 'cash');
}

/** Asked before a payment by customers who choose only then when their order comes. */
export async function chooseDeliveryTime(host: Host, argument: unknown, caller: Caller) {
  const { uid } = await expectSignedIn(host, caller);
  return chooseTime(host, uid, expectRecord<Order>(argument, 'The order'));
}

/** Cash on delivery for an order that isn't written yet. */
export async function ac_paymentWithCash(host: Host, argument: unknown, caller: Caller) {
  return placeOrder(host, { ...(await unwritten(host, argument, caller)), isCash: true });
}

/** Asked before a payment, so that nobody pays for an order that the store would refuse. */
export async function ac_checkTotal(host: Host, argument: unknown, caller: Caller) {
  const { status, ...answer } = await checkNewOrder(host, await unwritten(host, argument, caller));
  return { ...answer, status: status === 'success' };
}

/** Such an order will have the id of its message. */
async function unwritten(host: Host, argument: unknown, caller: Caller) {
  const { uid } = await expectSignedIn(host, caller);
  const sent = expectRecord<Order>(argument, 'The order');
  return { id: expectId(sent.msgId, 'The message id'), sent, uid };
}

/** Wallet and cashback cover the whole order. */
export async function completePaymentWithWallet(host: Host, argument: unknown, caller: Caller) {
  const { uid } = await expectSignedIn(host, caller);
  return payOffline(host, uid, expectRecord<Order>(argument, 'The order'), 'wallet');
}

/** A gateway has taken the money, or so the client says. */
export async function saveOrderPaymentDetails(
  host: Host,
  argument: unknown,
  caller: Caller,
): Promise<PaymentResult> {
  const { uid } = await expectSignedIn(host, caller);
  const asked = expectRecord(argument);
  const [mode, details] = parseClaim(asked['mode'], asked['txnRes']);
  return payOnline(host, uid, expectRecord<Order>(asked['order'], 'The order'), mode, details);
}

export const ac_saveOrderPaymentDetails = saveOrderPaymentDetails;

/** Whether the caller has paid at a gateway whose page the app was closed on. */
export async function isPaid(host: Host, argument: unknown, caller: Caller): Promise<boolean> {
  const { uid } = await expectSignedIn(host, caller);
  const asked = expectRecord(argument);
  const [mode, details] = parseClaim(asked['mode'], asked['txnRes']);
  const name = expectId(details[gatewayDefinitions[mode].reference], 'The payment');
  return (await findConfirmedPayment(host, uid, mode, details, [name])) !== undefined;
}

/** The customer shows that a transfer was made for an order. */
export async function payByTransfer(host: Host, argument: unknown, caller: Caller) {
  const { uid } = await expectSignedIn(host, caller);
  const asked = expectRecord(argument);
  const { mode, ...proof } = expectRecord<Transfer>(asked['transfer'], 'The transfer');
  if (mode !== 'upiManual' && mode !== 'custom') throw permissionDenied();
  const { screenshot = '', optionName = '', textDetails = '' } = proof;
  const transfer = {
    mode,
    screenshot: host.files.isOwn(screenshot) ? screenshot : '',
    optionName: expectText(optionName, 'The name', 500),
    textDetails: expectText(textDetails, 'The text', 5000),
  };
  const order = expectRecord<Order>(asked['order'], 'The order');
  return payOrderByTransfer(host, uid, order, { transfer, amount: asked['amount'] });
}
