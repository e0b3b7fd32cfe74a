// The parts of a paper: everything that is billed or credited, each with the tax in it.
import { includedTax, roundToCents } from '../../common/money.ts';
import type { Bill } from './bill.ts';
import type { InvoiceContext } from './invoice-context.ts';

export interface BilledItem {
  name: string;
  /** The tax rate in per cent; 0 without tax. */
  rate: number;
  /** The amount to pay, including tax. */
  total: number;
}

export const taxIn = ({ rate, total }: Pick<BilledItem, 'rate' | 'total'>): number =>
  includedTax(total, rate);

export const totalOf = (items: BilledItem[]): number =>
  roundToCents(items.reduce((sum, { total }) => sum + total, 0));

/** Returns the name of a charge with the tax in it, such as "Delivery (incl. 5 % tax: ₹1.90)". */
export function chargeLabel({ money, number }: InvoiceContext, charge: BilledItem): string {
  const { name, rate } = charge;
  // The name keeps its own direction.
  return rate ? `\u2068${name}\u2069 (incl. ${number(rate)} % tax: ${money(taxIn(charge))})` : name;
}

/** Returns one cell for each of the taxes, which share the amount equally. */
export function taxCells(
  { money, number }: InvoiceContext,
  taxNames: string[],
  { rate, tax }: { rate: number; tax: number },
): string[] {
  const share = money(tax / taxNames.length);
  return taxNames.map(() =>
    tax ? `\u2068${share}\u2069 (${number(rate / taxNames.length)}%)` : share,
  );
}

/** Returns a table of the items, and their tax for each rate. `taxNames` are the titles of the tax columns. */
export function itemTable(
  context: InvoiceContext,
  taxNames: string[],
  items: BilledItem[],
): Pick<Bill, 'columns' | 'rows' | 'totals'> {
  const { money, number } = context;
  const rates = [...new Set(items.map(({ rate }) => rate))].filter(Boolean).sort((a, b) => a - b);
  const taxAt = (rate: number) =>
    items.filter((item) => item.rate === rate).reduce((sum, item) => sum + taxIn(item), 0);
  const untaxedTotal = items.reduce((sum, item) => sum + item.total - taxIn(item), 0);
  return {
    columns: [
      { name: 'Item', width: '*' },
      ...(taxNames.length > 0 ? [{ name: 'Without tax', width: 80, right: true }] : []),
      ...taxNames.map((name) => ({ name, width: 80, right: true })),
      { name: 'Total', width: 80, right: true },
    ],
    rows: items.map((item) => {
      const tax = taxIn(item);
      return [
        item.name,
        ...(taxNames.length > 0 ? [money(item.total - tax)] : []),
        ...taxCells(context, taxNames, { rate: item.rate, tax }),
        money(item.total),
      ];
    }),
    totals: [
      ...(rates.length > 0 ? [['Without tax', money(untaxedTotal)] as [string, string]] : []),
      ...rates.map((rate): [string, string] => [`Tax ${number(rate)} %`, money(taxAt(rate))]),
      ['Total', money(totalOf(items))],
    ],
  };
}

/** Splits an amount that is credited among the items, in proportion to what they cost. */
export function creditItems<Item extends BilledItem>(items: Item[], amount: number): Item[] {
  const fullTotal = totalOf(items);
  let [runningTotal, creditedTotal] = [0, 0];
  return items
    .map((item) => {
      runningTotal += item.total;
      // Round the sum up to this item. Otherwise, the rounding differences of many items would add up.
      const sum = roundToCents((amount * runningTotal) / fullTotal);
      const total = roundToCents(sum - creditedTotal);
      creditedTotal = sum;
      return { ...item, total };
    })
    .filter(({ total }) => total > 0);
}
