import type { WalletRules } from '../../../common/payment.ts';
import type { User } from '../account/user';

declare global {
  interface BusTopics {
    /** Asks for the live account record, which holds the balances. */
    'wallet:getUserWalletDetails': [uid: string];
    'wallet:publishUserWalletDetails': [user: User];
    'wallet:getWalletSettings': [];
    'wallet:publishWalletSettings': [settings?: WalletRules];
  }
}
