// The money in customers' wallets. Each movement has a key, so that a retry doesn't count it twice.
import { roundToCents } from '../common/money.ts';
import type { WalletBalances } from '../common/payment.ts';
import { serverTimestamp, type Transaction } from './db.ts';
import type { Host } from './host.ts';
import type { User } from './records.ts';

export interface WalletChange {
  /**
   * Identifies the movement. Put IDs that clients choose at the end, after fixed words: otherwise a client could imitate the key
   * of another movement.
   */
  key: string;
  /** "balance" is the customer's own money, "cashback" is what the store gave them. */
  balanceType: keyof WalletBalances;
  /** Negative if the money is taken out. */
  amount: number;
  message: string;
  reason?: string;
}

export const walletBalancesOf = (user?: User): WalletBalances => ({
  balance: user?.wallet?.balance ?? 0,
  cashback: user?.wallet?.cashback ?? 0,
});

/** Prepares wallet movements in a transaction that has more to read before it may write. */
export async function prepareWalletChanges(
  documents: Transaction,
  uid: string,
  movements: WalletChange[],
): Promise<{ covered: boolean; isRepeated: boolean; write: () => void }> {
  const pathOf = ({ key }: WalletChange) => `users/${uid}/walletTransactions/${key}`;
  const nonZeroMovements = movements
    .map((movement) => ({ ...movement, amount: roundToCents(movement.amount) }))
    .filter(({ amount }) => amount !== 0);
  const [user, ...storedMovements] = await Promise.all([
    documents.get<User>(`users/${uid}`),
    ...nonZeroMovements.map((movement) => documents.get(pathOf(movement))),
  ]);
  const newMovements = nonZeroMovements.filter((_, position) => !storedMovements[position]);
  const balances = walletBalancesOf(user?.data);
  for (const { balanceType, amount } of newMovements)
    balances[balanceType] = roundToCents(balances[balanceType] + amount);
  return {
    // `>= 0` also refuses `NaN`.
    covered:
      user !== undefined && newMovements.every(({ balanceType }) => balances[balanceType] >= 0),
    isRepeated: nonZeroMovements.length > 0 && storedMovements.every(Boolean),
    write() {
      if (newMovements.length === 0) return;
      documents.update(`users/${uid}`, {
        'wallet.balance': balances.balance,
        'wallet.cashback': balances.cashback,
      });
      for (const movement of newMovements) {
        const { amount, message, reason } = movement;
        documents.set(pathOf(movement), {
          type: amount < 0 ? 'debit' : 'credit',
          amount: Math.abs(amount),
          message,
          ...(reason && { reason }),
          createdAt: serverTimestamp(),
        });
      }
    },
  };
}

/** Makes all movements, or none if the money doesn't suffice. Returns whether they were made. */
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
