import type { Caller, Host } from '../host.ts';
import type { User } from '../records.ts';
import { expectSelf } from '../calls/callers.ts';

/** Returns whether somebody has signed up with a phone number, and how they sign in. Callers aren't signed in yet. */
export async function checkUserExistenceByPhone(host: Host, phoneNo: unknown) {
  if (typeof phoneNo !== 'string') return { isExist: false, mode: '' };
  if (await host.accounts.findByPhone(phoneNo)) return { isExist: true, mode: 'otp' };
  // Without phone sign-in, the number in a profile is only a claim. Check at least that the account really uses the provider that
  // the profile names.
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

/** Returns the link with which a customer invites others. */
export async function generateReferralLinkForSingleUser(host: Host, uid: unknown, caller: Caller) {
  const person = await expectSelf(host, caller, uid);
  const referralLink = person.referralLink ?? `${host.publicAddress}/invite/${person.uid}/`;
  if (!person.referralLink) await host.db.update(`users/${person.uid}`, { referralLink });
  return { status: true, referralLink };
}
