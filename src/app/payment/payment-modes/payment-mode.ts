import type { ExtraCharge } from '../../../../common/money.ts';
import type { RazorpayMethod } from '../gateways/razorpay';
import type { AmountDue, FeeKey, PaymentAmounts } from '../payment-amounts';

/** What a customer can choose. Razorpay's four methods open the same checkout. */
export type PaymentChoice = Exclude<FeeKey, 'razorpay'> | RazorpayMethod | 'upiManual' | 'custom';

interface PaymentModeRow {
  choice: PaymentChoice;
  /** A label's key; the store's own option has a name instead. */
  label?: string;
  picture: string;
  /** Absent for what never costs anything. */
  fee?: FeeKey;
}

export const paymentModes: PaymentModeRow[] = [
  { choice: 'cash', label: 'cash_on_delivery', picture: 'cod.png', fee: 'cash' },
  { choice: 'paytm', label: 'paytm', picture: 'paytm.png', fee: 'paytm' },
  { choice: 'upiManual', label: 'upi_manual', picture: 'upi.png' },
  { choice: 'custom', picture: 'cod.png' },
  { choice: 'card', label: 'credit_debit_cards', picture: 'credit-card.png', fee: 'razorpay' },
  { choice: 'wallet', label: 'wallets', picture: 'wallet.png', fee: 'razorpay' },
  { choice: 'upi', label: 'upi', picture: 'upi.png', fee: 'razorpay' },
  { choice: 'netbanking', label: 'netbanking', picture: 'online-banking.png', fee: 'razorpay' },
  { choice: 'stripe', label: 'credit_debit_cards', picture: 'credit-card.png', fee: 'stripe' },
  { choice: 'paypal', label: 'paypal', picture: 'paypal.png', fee: 'paypal' },
  { choice: 'cashfree', label: 'cashfree', picture: 'cashfree.jpg', fee: 'cashfree' },
];

export const feeOf = (choice: PaymentChoice): FeeKey | undefined =>
  paymentModes.find((mode) => mode.choice === choice)?.fee;

/** Whether the store offers this way to pay for the order. */
export function isOffered(
  { choice, fee }: PaymentModeRow,
  amounts: PaymentAmounts<AmountDue>,
): boolean {
  const { upiManual, custom } = amounts.paymentInfo();
  // A proof always stands for the whole amount.
  const isWhole = amounts.paymentType() === 'full';
  switch (fee ?? choice) {
    case 'cash':
      // A store that takes only a part in cash wants the rest beforehand.
      return amounts.isCod() && amounts.codPercent() === 100;
    case 'paytm':
      return amounts.paytm().active === true;
    case 'razorpay':
      return amounts.razorpay().active === true && Boolean(amounts.razorpay().id);
    case 'stripe':
      return amounts.stripeData().active === true;
    case 'paypal':
      return amounts.paypalObj().active === true;
    case 'cashfree':
      return amounts.cashfreeObj().active === true;
    case 'upiManual':
      return isWhole && upiManual?.active === true;
    default:
      return isWhole && custom?.active === true;
  }
}

/** What a fee is called in the list: a label's key with its values. */
export function feeCaption(
  { charge, type, maxCharge }: ExtraCharge,
  money: (amount: number) => string,
): { key: string; values: Record<string, string | number> } | undefined {
  if (!charge) return undefined;
  if (type === 'flat') return { key: 'extra_charge_flat', values: { amount: money(charge) } };
  if (!maxCharge) return { key: 'extra_charge_percent', values: { percent: charge } };
  const values = { percent: charge, maxCharge: money(maxCharge) };
  return { key: 'extra_charge_upto_percent', values };
}
