import type { User } from '../account/user';
import type { RazorpayMethod } from '../payment/gateways/razorpay';
import type {
  CashbackForm,
  CashbackRule,
  TopUp,
  WalletSettings,
  WalletTransaction,
} from './wallet';

declare global {
  interface BusTopics {
    // the store's rules
    'wallet:getWalletSettings': [];
    'wallet:publishWalletSettings': [settings?: WalletSettings];
    'wallet:saveWalletSettings': [settings: WalletSettings];
    'wallet:saveWalletSettingsSuccess': [];
    /** Asks for the live list. */
    'wallet:getCashbackList': [];
    'wallet:publishCashbackList': [rules: CashbackRule[]];
    'wallet:addNewCashback': [form: CashbackForm];
    'wallet:addNewCashbackSuccess': [];
    'wallet:deleteCashback': [id: string];
    'wallet:deleteCashbackSuccess': [];

    // the administrator moves money; the answers are texts for an alert, with the amount in <strong>
    'wallet:addAmountToUsersByAdmin': [amount: number];
    'wallet:addAmountToUsersByAdminSuccess': [message: string];
    'wallet:addMoneyToSingleUserWallet': [amount: number, uid: string, type: 'wallet' | 'cashback'];
    'wallet:addMoneyToSingleUserWalletSuccess': [message: string];
    'wallet:chargeUser': [charge: { amount: string; msg: string }, uid: string];
    'wallet:chargeUserSuccess': [message: string];

    // one customer's wallet
    /** Asks for the live account record, which holds the balances. */
    'wallet:getUserWalletDetails': [uid: string];
    'wallet:publishUserWalletDetails': [user: User];
    'wallet:getWalletTrans': [uid: string];
    'wallet:getMoreWalletTrans': [uid: string];
    /** All that were read so far, newest first. */
    'wallet:publishWalletTrans': [transactions: WalletTransaction[]];
    'wallet:noMoreWalletTrans': [];

    // the customer adds money
    'wallet:addMoneyWithPaytm': [uid: string, amount: number, balance: number];
    'wallet:addMoneyWithRazorPay': [
      uid: string,
      amount: number,
      razorpayId: string,
      method: RazorpayMethod,
      balance: number,
    ];
    'wallet:moneyAddedToWallet': [];
  }
  interface StoredValues {
    /** What a gateway has taken for a person's wallet without the store having answered yet, by the payment's id. */
    uncreditedTopUps: Record<string, TopUp>;
  }
}
