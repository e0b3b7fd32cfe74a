import type { QueryDocumentSnapshot } from 'firebase/firestore';
import type { PaymentPurpose, WalletBalances, WalletRules } from '../../../common/payment.ts';
import type { User } from '../account/user';
import type { Moment } from '../core/language/dates';

/** The store's rules for wallets, `settings/wallet`. */
export interface WalletSettings extends WalletRules {
  /** The most that a customer may bring the own money in the wallet to; nothing and 0 mean 10000. */
  maxUserWalletAmnt?: number;
}

/** Such a rule as the administrator types it. */
export type CashbackForm = Record<'orderAmnt' | 'cashback' | 'perUser', string>;

/** A line of a customer's wallet, `users/{uid}/walletTransactions/{id}`. Only the store writes them. */
export interface WalletTransaction {
  id: string;
  type: 'credit' | 'debit';
  amount: number;
  message: string;
  reason?: string;
  createdAt: Moment;
}

/** What was read of a customer's transactions, newest first. */
export interface TransactionPage {
  transactions: WalletTransaction[];
  /** Where the older ones begin. */
  last?: QueryDocumentSnapshot;
  /** There are no older ones. */
  isComplete: boolean;
}

/** What is in a customer's wallet; an account without one has nothing. */
export const walletBalancesOf = ({ wallet }: Partial<User>): WalletBalances => ({
  balance: wallet?.balance ?? 0,
  cashback: wallet?.cashback ?? 0,
});

/** How far customers may fill their wallets. */
export const topUpLimit = (settings?: WalletSettings): number =>
  settings?.maxUserWalletAmnt || 10_000;

/** A customer's payment into the own wallet, as the store is told of it. */
export interface TopUp {
  uid: string;
  mode: string;
  /** The gateway's answer. */
  txnDetails: object;
  amount: number;
  balance: number;
  /** Names the payment, so that it counts once. */
  txnId: string;
  /** Where it is for something else, the record that `txnId` names: what the store is to be told of it. */
  note?: PaymentPurpose['note'];
  /** The customer may still have been at the gateway: the store has to ask whether it is paid. */
  isOpen?: boolean;
}
