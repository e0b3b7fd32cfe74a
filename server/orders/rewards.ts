// What a delivered order brings: cashback for the customer, and for the one who invited them.
import { rounded } from '../../common/money.ts';
import type { WalletRules } from '../../common/payment.ts';
import { settingsFrom } from '../../common/settings.ts';
import type { Doc, Transaction } from '../db.ts';
import type { Host } from '../host.ts';
import { type Order, read, type User } from '../records.ts';
import { prepareMoves } from '../wallet.ts';
import { type Ledger, ledgerPath } from './ledger.ts';
import { rewardReferrer } from '../referral.ts';

interface CashbackRule {
  orderAmount: number;
  cashback: number;
  perUser: number;
}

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
    const { totalAmountToPaid, userId, orderId } = found.data;
    const [rule] = rules
      .map((stored) => ({ ...stored, data: settingsFrom<CashbackRule>(stored.data) }))
      .filter(({ data }) => data.orderAmount <= totalAmountToPaid)
      .sort((a, b) => b.data.orderAmount - a.data.orderAmount);
    const key = rule && wallet.active && (await freeKey(documents, userId, rule));
    const message = `Cashback for order ${orderId}`;
    const credit = key
      ? [{ key, purse: 'cashback' as const, amount: rule.data.cashback, message }]
      : [];
    const money = await prepareMoves(documents, userId, credit);
    if (money.covered) money.write();
    documents.set(ledgerPath(id), { isRewarded: true }, { merge: true });
    return found.data;
  });
  if (order) await rewardForFirstOrder(host, order);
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

async function rewardForFirstOrder(host: Host, order: Order): Promise<void> {
  const customer = await read<User>(host.db, `users/${order.userId}`);
  const referrer = customer.referrer?.userId;
  if (!referrer) return;
  await rewardReferrer(host, referrer, order.userId, ({ referrerCashbackPercent: percent = 0 }) =>
    rounded((order.totalAmountToPaid * percent) / 100),
  );
}
