import type { ExtraCharge } from '../../../../common/money.ts';
import type { PaymentWay } from '../gateways/gateways';
import type { AmountDue, PaymentAmounts } from '../payment-amounts';

/** Whether the store offers this way to pay for the order. */
export function isOffered(way: PaymentWay, amounts: PaymentAmounts<AmountDue>): boolean {
  if (way.gateway) return true;
  const { upiManual, custom } = amounts.paymentInfo();
  // A store that takes only a part in cash wants the rest beforehand.
  if (way.choice === 'cash') return amounts.isCod() && amounts.codPercent() === 100;
  // A proof always stands for the whole amount.
  const isActive = way.choice === 'upiManual' ? upiManual?.active : custom?.active;
  return amounts.paymentType() === 'full' && isActive === true;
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
