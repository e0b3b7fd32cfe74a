import type { Caller, Host } from '../host.ts';
import type { User } from '../records.ts';
import { expectSelf } from '../calls/callers.ts';

/** Whether somebody has signed up with the number, and how they sign in; asked before there is a sign-in. */
export async function checkUserExistenceByPhone(host: Host, phoneNo: unknown) {
  if (typeof phoneNo !== 'string') return { isExist: false, mode: '' };
  if (await host.accounts.findByPhone(phoneNo)) return { isExist: true, mode: 'otp' };
  // Who signs in with an account elsewhere has only said which number is theirs. That they do sign in so is sure.
  const claims = await host.db.query<User>('users', {
    where: [['phoneNo', '==', phoneNo]],
    limit: 20,
  });
  for (const { id, data } of claims) {
    const mode = data.loginMode ?? '';
    const { identities = [] } = (await host.accounts.find(id)) ?? {};
    if (identities.some(({ provider }) => provider === `${mode}.com`))
      return { isExist: true, mode };
  }
  return { isExist: false, mode: '' };
}

/** The link with which a customer invites others. */
export async function generateReferralLinkForSingleUser(host: Host, uid: unknown, caller: Caller) {
  const person = await expectSelf(host, caller, uid);
  const referralLink = person.referralLink ?? `${host.publicAddress}/invite/${person.uid}/`;
  if (!person.referralLink) await host.db.update(`users/${person.uid}`, { referralLink });
  return { status: true, referralLink };
}
