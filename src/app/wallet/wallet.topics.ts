import type { User } from '../account/user';
import type { TopUp } from './wallet';

declare global {
  interface BusTopics {
    /** The account record of the customer who is followed, with the balances. */
    'wallet:publishUserWalletDetails': [user: User];
  }
  interface StoredValues {
    /** What a gateway has taken for a person's wallet without the store having answered yet, by the payment's id. */
    uncreditedTopUps: Record<string, TopUp>;
  }
}
