// Payment providers count in a currency's smallest unit: mostly a hundredth, but a yen has no parts.
import { roundToCents } from './money.ts';

const WHOLE = 'BIF CLP DJF GNF JPY KMF KRW MGA PYG RWF VND VUV XAF XOF XPF'.split(' ');
const THOUSANDTHS = ['BHD', 'JOD', 'KWD', 'OMR', 'TND'];

function unitsIn(currency: string): number {
  const name = currency.toUpperCase();
  return WHOLE.includes(name) ? 1 : THOUSANDTHS.includes(name) ? 1000 : 100;
}

/** Rounded up: who pays a part of a yen less than an order costs, hasn't paid it. */
export const toSmallestUnit = (amount: number, currency: string): number =>
  Math.ceil(roundToCents(amount * unitsIn(currency)));

export const fromSmallestUnit = (units: number, currency: string): number =>
  units / unitsIn(currency);
