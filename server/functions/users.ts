import type { Caller, Host } from '../host.ts';
import type { User } from '../records.ts';
import { expectId, expectRecord, expectText, expectTexts } from '../calls/arguments.ts';
import { expectSelf } from '../calls/callers.ts';
import { CallError } from '../calls/function.ts';
import { DailyQuota } from '../protocol/daily-quota.ts';

/** Returns whether somebody has signed up with a phone number, and how they sign in. Callers aren't signed in yet. */
export async function checkUserExistenceByPhone(host: Host, phoneNo: unknown) {
  if (typeof phoneNo !== 'string') return { isExist: false, mode: '' };
  if (await host.accounts.findByPhone(phoneNo)) return { isExist: true, mode: 'otp' };
  // Without phone sign-in, the number in a profile is only a claim. Check at least that the account really uses the provider that
  // the profile names.
  const profiles = await host.db.query<User>('users', {
    where: [['phoneNo', '==', phoneNo]],
    limit: 20,
  });
  for (const { id, data } of profiles) {
    const mode = data.loginMode ?? '';
    const { identities = [] } = (await host.accounts.find(id)) ?? {};
    if (identities.some(({ provider }) => provider === `${mode}.com`))
      return { isExist: true, mode };
  }
  return { isExist: false, mode: '' };
}

/** How many messages a user, or a guest's address, can send by the contact form in a day. */
const contactMessageQuota = new DailyQuota(20);

/**
 * Adds a message from the contact form to the feedback, where the staff read it. Callers needn't be signed in. Safe to retry with
 * the same `id`, also if the message was corrected in between.
 */
export async function sendContactMessage(host: Host, argument: unknown) {
  const request = expectRecord(argument);
  const id = expectId(request['id'], 'The message');
  const { name, phoneNo, email } = expectTexts(argument, ['name', 'phoneNo', 'email']);
  const reason = expectText(request['reason'] ?? '', 'The message', 5000);
  if (contactMessageQuota.isUsedUp()) throw new CallError('out-of-range', 'Enough for one day.');
  contactMessageQuota.count(1);
  await host.db.set(`feedbacks/contact-${id}`, {
    description: [reason, name, phoneNo, email].filter(Boolean).join('\n'),
    images: [],
    userName: name,
    userPhone: phoneNo,
    userId: '',
    createdAt: host.now(),
  });
}

/** Returns the link with which a customer invites others. */
export async function generateReferralLinkForSingleUser(host: Host, uid: unknown, caller: Caller) {
  const person = await expectSelf(host, caller, uid);
  const referralLink = person.referralLink ?? `${host.publicAddress}/invite/${person.uid}/`;
  if (!person.referralLink) await host.db.update(`users/${person.uid}`, { referralLink });
  return { status: true, referralLink };
}
