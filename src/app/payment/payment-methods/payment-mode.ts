import type { ExtraCharge } from '../../../../common/money.ts';

/** Returns the label for a fee, with its values. Undefined if there is no fee. */
export function paymentFeeCaption(
  { charge, type, maxCharge }: ExtraCharge,
  money: (amount: number) => string,
): { key: string; values: Record<string, string | number> } | undefined {
  if (!charge) return undefined;
  if (type === 'flat') return { key: 'extra_charge_flat', values: { amount: money(charge) } };
  if (!maxCharge) return { key: 'extra_charge_percent', values: { percent: charge } };
  const values = { percent: charge, maxCharge: money(maxCharge) };
  return { key: 'extra_charge_upto_percent', values };
}
