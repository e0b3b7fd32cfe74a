// What a delivered order brings: cashback for the customer, and for the one who invited them.
import { rounded } from '../../common/money.ts';
import type { WalletRules } from '../../common/payment.ts';
import { settingsFrom } from '../../common/settings.ts';
import type { Doc, Transaction } from '../db.ts';
import type { Host } from '../host.ts';
import { type Order, read, type User } from '../records.ts';
import { prepareMoves, walletOf } from '../wallet.ts';
import { type Ledger, ledgerPath } from './ledger.ts';
import { rewardReferrer } from '../referral.ts';

interface CashbackRule {
  orderAmount: number;
  cashback: number;
  perUser: number;
}

/** Without the goods that were missing and paid back. */
const valueOf = (order: Order) => rounded(order.totalAmountToPaid - (order.stillInTotal ?? 0));

export async function rewardDelivery(host: Host, id: string): Promise<void> {
  const [rules, wallet] = await Promise.all([
    host.db.query('settings/wallet/cashbacks'),
    read<WalletRules>(host.db, 'settings/wallet'),
  ]);
  const order = await host.db.transaction(async (documents) => {
    const [found, book] = await Promise.all([
      documents.get<Order>(`orders/${id}`),
      documents.get<Ledger>(ledgerPath(id)),
    ]);
    if (!found || book?.data.isRewarded) return undefined;
    const { userId, orderId } = found.data;
    const value = valueOf(found.data);
    const [rule] = rules
      .map((stored) => ({ ...stored, data: settingsFrom<CashbackRule>(stored.data) }))
      .filter(({ data }) => data.orderAmount <= value)
      .sort((a, b) => b.data.orderAmount - a.data.orderAmount);
    const key = rule && wallet.active && (await freeKey(documents, userId, rule));
    const message = `Cashback for order ${orderId}`;
    const credit = key
      ? [{ key, purse: 'cashback' as const, amount: rule.data.cashback, message }]
      : [];
    const money = await prepareMoves(documents, userId, credit);
    if (money.covered) money.write();
    const isEarned = money.covered && key;
    const reward = isEarned && { amount: rule.data.cashback, from: rule.data.orderAmount };
    const rewarded = { isRewarded: true, ...(reward && { reward }) };
    documents.set(ledgerPath(id), rewarded, { merge: true });
    return found.data;
  });
  if (order) await rewardForFirstOrder(host, id, order);
}

/** A returned order has brought too much: that goes back, as far as the wallets still have it. */
export async function takeRewardsBack(host: Host, id: string): Promise<void> {
  await host.db.transaction(async (documents) => {
    const [order, book] = await Promise.all([
      documents.get<Order>(`orders/${id}`),
      documents.get<Ledger>(ledgerPath(id)),
    ]);
    if (!order || !book) return;
    const { reward, invitation, agreed: value = 0 } = book.data;
    const { orderId, userId } = order.data;
    const back = async (uid: string, amount: number, message: string) => {
      const { cashback } = walletOf((await documents.get<User>(`users/${uid}`))?.data);
      const taken = -Math.max(0, Math.min(amount, cashback));
      const key = `reward-back-${id}`;
      return prepareMoves(documents, uid, [{ key, purse: 'cashback', amount: taken, message }]);
    };
    const moves = [
      reward && value < reward.from
        ? await back(userId, reward.amount, `Cashback for order ${orderId}`)
        : undefined,
      invitation
        ? await back(
            invitation.uid,
            invitation.amount - rounded(value * invitation.part),
            'Invitation',
          )
        : undefined,
    ];
    for (const move of moves) if (move?.covered) move.write();
  });
}

/** Each rule counts so many times for a customer. */
async function freeKey(
  documents: Transaction,
  uid: string,
  { id, data }: Doc<CashbackRule>,
): Promise<string | undefined> {
  for (let time = 1; time <= data.perUser; time++) {
    const key = `cashback-${id}-${time}`;
    if (!(await documents.get(`users/${uid}/walletTransactions/${key}`))) return key;
  }
  return undefined;
}

async function rewardForFirstOrder(host: Host, id: string, order: Order): Promise<void> {
  const customer = await read<User>(host.db, `users/${order.userId}`);
  const uid = customer.referrer?.userId;
  if (!uid) return;
  let part = 0;
  const amount = await rewardReferrer(host, uid, order.userId, (settings) => {
    part = (settings.referrerCashbackPercent ?? 0) / 100;
    return rounded(valueOf(order) * part);
  });
  if (amount === 0) return;
  await host.db.set(ledgerPath(id), { invitation: { uid, amount, part } }, { merge: true });
}
