import { gatewayDefinitions } from '../gateways/all.ts';
import { findConfirmedPayment, parseReportedPayment } from '../gateways/confirmed-payment.ts';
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

/** Records that an existing order will be paid in cash on delivery. */
export async function paymentWithCash(host: Host, argument: unknown, caller: Caller) {
  const { uid } = await expectSignedIn(host, caller);
  return payOffline(host, uid, expectRecord<Order>(argument, 'The order'), 'cash');
}

/** Changes an order's delivery time. Phones call this before the payment if customers choose the time only then. */
export async function chooseDeliveryTime(host: Host, argument: unknown, caller: Caller) {
  const { uid } = await expectSignedIn(host, caller);
  return chooseTime(host, uid, expectRecord<Order>(argument, 'The order'));
}

/** Places an order that will be paid in cash on delivery. */
export async function ac_paymentWithCash(host: Host, argument: unknown, caller: Caller) {
  return placeOrder(host, { ...(await unwritten(host, argument, caller)), isCash: true });
}

/** Checks a new order. Phones call this before the payment, so that nobody pays for an order that the store would refuse. */
export async function ac_checkTotal(host: Host, argument: unknown, caller: Caller) {
  const { status, ...answer } = await checkNewOrder(host, await unwritten(host, argument, caller));
  return { ...answer, status: status === 'success' };
}

/** Parses an order that isn't stored yet. It will have the id of its message in the chat. */
async function unwritten(host: Host, argument: unknown, caller: Caller) {
  const { uid } = await expectSignedIn(host, caller);
  const sent = expectRecord<Order>(argument, 'The order');
  return { id: expectId(sent.msgId, 'The message id'), sent, uid };
}

/** Pays for an order with the wallet and cashback alone. */
export async function completePaymentWithWallet(host: Host, argument: unknown, caller: Caller) {
  const { uid } = await expectSignedIn(host, caller);
  return payOffline(host, uid, expectRecord<Order>(argument, 'The order'), 'wallet');
}

/** Records a gateway's payment that the client reports, if the gateway confirms it. */
export async function saveOrderPaymentDetails(
  host: Host,
  argument: unknown,
  caller: Caller,
): Promise<PaymentResult> {
  const { uid } = await expectSignedIn(host, caller);
  const asked = expectRecord(argument);
  const [mode, details] = parseReportedPayment(asked['mode'], asked['txnRes']);
  return payOnline(host, uid, expectRecord<Order>(asked['order'], 'The order'), mode, details);
}

export const ac_saveOrderPaymentDetails = saveOrderPaymentDetails;

/** Returns whether the caller has paid. For apps that were closed while the gateway's page was open. */
export async function isPaid(host: Host, argument: unknown, caller: Caller): Promise<boolean> {
  const { uid } = await expectSignedIn(host, caller);
  const asked = expectRecord(argument);
  const [mode, details] = parseReportedPayment(asked['mode'], asked['txnRes']);
  const name = expectId(details[gatewayDefinitions[mode].reference], 'The payment');
  return (await findConfirmedPayment(host, uid, mode, details, [name])) !== undefined;
}

/** Records the proof of a transfer that the customer has made for an order. */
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
