import type { User } from '../account/user';
import type { TopUp } from './wallet';

declare global {
  interface BusTopics {
    // the administrator moves money; the answers are texts for an alert, with the amount in <strong>
    'wallet:addMoneyToSingleUserWallet': [amount: number, uid: string, type: 'wallet' | 'cashback'];
    'wallet:addMoneyToSingleUserWalletSuccess': [message: string];
    'wallet:chargeUser': [charge: { amount: string; msg: string }, uid: string];
    'wallet:chargeUserSuccess': [message: string];

    /** The account record of the customer who is followed, with the balances. */
    'wallet:publishUserWalletDetails': [user: User];
  }
  interface StoredValues {
    /** What a gateway has taken for a person's wallet without the store having answered yet, by the payment's id. */
    uncreditedTopUps: Record<string, TopUp>;
  }
}
