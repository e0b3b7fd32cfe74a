// Who invites a friend gets cashback, and so does the friend.
import { isId } from './calls/arguments.ts';
import type { Host } from './host.ts';
import { read, type User } from './records.ts';
import { move, prepareMoves } from './wallet.ts';

export interface ReferralSettings {
  active: boolean;
  friendCashback: number;
  referrerCashback: number;
  /** "flat" or absent: at once; otherwise a part of the friend's first delivered order. */
  referrerCashbackType?: string;
  referrerCashbackPercent?: number;
  /** How many friends count. */
  cashbackCount?: number;
}

const isFlat = ({ referrerCashbackType: type }: Partial<ReferralSettings>) =>
  type === undefined || type === 'flat';

/** A new customer came by an invitation. */
export async function welcomeFriend(host: Host, friend: string, user: User): Promise<void> {
  const referrer = user.referrer?.userId;
  const settings = await read<ReferralSettings>(host.db, 'settings/referral');
  if (!settings.active || !isId(referrer) || referrer === friend) return;
  const inviter = await host.db.get<User>(`users/${referrer}`);
  if (!inviter) return;
  await move(host, friend, {
    key: 'referral',
    purse: 'cashback',
    amount: settings.friendCashback ?? 0,
    message: 'Invitation',
  });
  if (isFlat(settings))
    await credit(host, referrer, friend, settings, settings.referrerCashback ?? 0);
}

/** The inviter's part, where it depends on the friend's first delivered order. Answers what was credited now. */
export async function rewardReferrer(
  host: Host,
  referrer: string,
  friend: string,
  amount: (settings: Partial<ReferralSettings>) => number,
): Promise<number> {
  const settings = await read<ReferralSettings>(host.db, 'settings/referral');
  if (!settings.active || isFlat(settings) || !isId(referrer) || referrer === friend) return 0;
  return credit(host, referrer, friend, settings, amount(settings));
}

function credit(
  host: Host,
  referrer: string,
  friend: string,
  { cashbackCount = 1 }: Partial<ReferralSettings>,
  amount: number,
): Promise<number> {
  return host.db.transaction(async (documents) => {
    const path = `counters/referrals-${referrer}`;
    const counter = await documents.get<{ last: number }>(path);
    const known = await documents.get(`users/${referrer}/walletTransactions/referral-${friend}`);
    const last = counter?.data.last ?? 0;
    if (known || last >= cashbackCount || amount <= 0) return 0;
    const movement = { purse: 'cashback', amount, message: 'Invitation' } as const;
    const wallet = await prepareMoves(documents, referrer, [
      { ...movement, key: `referral-${friend}` },
    ]);
    if (!wallet.covered) return 0;
    wallet.write();
    documents.set(path, { last: last + 1 });
    return amount;
  });
}
