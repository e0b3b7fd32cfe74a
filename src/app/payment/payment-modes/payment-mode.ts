import type { ExtraCharge } from '../../../../common/money.ts';

/** What a fee is called in the list: a label's key with its values. */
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
