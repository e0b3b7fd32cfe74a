import { toWallet } from '../book.ts';
import type { Caller, Host } from '../host.ts';
import { claimFrom, findConfirmedPayment, namesOf } from '../gateways/confirmed-payment.ts';
import { type Movement, prepareMoves } from '../wallet.ts';
import { expectId, expectNumber, expectRecord, expectText, isId } from '../calls/arguments.ts';
import { expectSelf, expectStaff, permissionDenied, type Person } from '../calls/callers.ts';
import { isOwnCustomer } from '../../common/people.ts';

/** Orders that are paid while they are placed ask for it here. */
export { completePaymentWithWallet as orderPaymentWithWallet } from './payments.ts';

/** Credits what the gateway confirms, whatever amount the client names. */
export async function addMoneyToWalletByUser(host: Host, argument: unknown, caller: Caller) {
  const asked = expectRecord(argument);
  const { uid } = await expectSelf(host, caller, asked['uid']);
  const txnId = expectId(asked['txnId'], 'The transaction');
  const [mode, details] = claimFrom(asked['mode'], asked['txnDetails']);
  const proof = await findConfirmedPayment(host, uid, mode, details, namesOf(txnId));
  if (!proof) return { status: 'failed' };
  // Not by the phone's id: two payments for one booking that failed would count as one.
  const credit = { key: `topup-${mode}-${proof.ref}`, message: 'Money added' };
  const arrived = await toWallet(host, uid, proof, credit);
  return { status: arrived ? 'success' : 'failed' };
}

/** The staff gives a customer money or cashback. */
export async function addMoneyToSingleUserWallet(host: Host, argument: unknown, caller: Caller) {
  const asked = expectRecord(argument);
  const person = await expectStaff(host, caller, 'admin-allusers');
  return byStaff(host, person, asked, {
    purse: asked['type'] === 'cashback' ? 'cashback' : 'balance',
    amount: expectNumber(asked['amount'], 'The amount'),
    message: `Added by ${expectText(asked['storeName'], 'The name of the store')}`,
  });
}

/** The staff takes money from a customer's wallet, if there is enough. */
export async function chargeUser(host: Host, argument: unknown, caller: Caller) {
  const asked = expectRecord(argument);
  const person = await expectStaff(host, caller, 'admin-allusers');
  return byStaff(host, person, asked, {
    purse: 'balance',
    amount: -expectNumber(asked['amount'], 'The amount'),
    message: expectText(asked['message'], 'The message'),
    reason: `Charged by ${expectText(asked['storeName'], 'The name of the store')}`,
  });
}

async function byStaff(
  host: Host,
  person: Person,
  asked: Partial<Record<string, unknown>>,
  movement: Omit<Movement, 'key'>,
): Promise<{ status: boolean; isRepeated?: boolean }> {
  const uid = expectId(asked['uid'], 'The customer');
  if (isOwnCustomer(person, uid)) throw permissionDenied();
  if (!(expectNumber(asked['amount'], 'The amount') > 0)) return { status: false };
  // Without an id a second tap is known by its minute.
  const minute = Math.floor(host.now().getTime() / 60_000);
  const once = isId(asked['id']) ? asked['id'] : `${movement.purse}-${movement.amount}-${minute}`;
  const key = `staff-${person.uid}-${once}`;
  return host.db.transaction(async (documents) => {
    const wallet = await prepareMoves(documents, uid, [{ ...movement, key }]);
    if (wallet.covered) wallet.write();
    return { status: wallet.covered, isRepeated: wallet.isRepeated };
  });
}
