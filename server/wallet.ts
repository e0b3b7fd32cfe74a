// The customers' money in the store. Every movement has a key, and counts once however often it is asked for.
import { roundToCents } from '../common/money.ts';
import type { WalletBalances } from '../common/payment.ts';
import { serverTime, type Transaction } from './db.ts';
import type { Host } from './host.ts';
import type { User } from './records.ts';

export interface WalletChange {
  /** Ids that clients have chosen stand at its end, behind words of the store: else one movement could pass for another. */
  key: string;
  /** "balance" is the customer's own money, "cashback" what the store gave. */
  purse: keyof WalletBalances;
  /** Below 0 it is taken. */
  amount: number;
  message: string;
  reason?: string;
}

export const walletBalancesOf = (user?: User): WalletBalances => ({
  balance: user?.wallet?.balance ?? 0,
  cashback: user?.wallet?.cashback ?? 0,
});

/** Reads what the movements need, for a transaction that has more to read before it may write. */
export async function prepareWalletChanges(
  documents: Transaction,
  uid: string,
  movements: WalletChange[],
): Promise<{ covered: boolean; isRepeated: boolean; write: () => void }> {
  const pathOf = ({ key }: WalletChange) => `users/${uid}/walletTransactions/${key}`;
  const real = movements
    .map((movement) => ({ ...movement, amount: roundToCents(movement.amount) }))
    .filter(({ amount }) => amount !== 0);
  const [user, ...known] = await Promise.all([
    documents.get<User>(`users/${uid}`),
    ...real.map((movement) => documents.get(pathOf(movement))),
  ]);
  const open = real.filter((_, position) => !known[position]);
  const purse = walletBalancesOf(user?.data);
  for (const { purse: name, amount } of open) purse[name] = roundToCents(purse[name] + amount);
  return {
    // Written this way round, it also refuses what isn't a number.
    covered: user !== undefined && open.every(({ purse: name }) => purse[name] >= 0),
    isRepeated: real.length > 0 && known.every(Boolean),
    write() {
      if (open.length === 0) return;
      documents.update(`users/${uid}`, {
        'wallet.balance': purse.balance,
        'wallet.cashback': purse.cashback,
      });
      for (const movement of open) {
        const { amount, message, reason } = movement;
        documents.set(pathOf(movement), {
          type: amount < 0 ? 'debit' : 'credit',
          amount: Math.abs(amount),
          message,
          ...(reason && { reason }),
          createdAt: serverTime(),
        });
      }
    },
  };
}

/** Makes all movements or, when the money doesn't suffice, none. */
export function changeWallet(
  host: Host,
  uid: string,
  ...movements: WalletChange[]
): Promise<boolean> {
  return host.db.transaction(async (documents) => {
    const { covered, write } = await prepareWalletChanges(documents, uid, movements);
    if (covered) write();
    return covered;
  });
}
