import { formatCurrency, getCurrencySymbol } from '@angular/common';
import { isolated } from './language';
import type { Typed } from '../../../common/settings.ts';

/** The whole number at an amount's start; nothing, an empty field and other text count as 0. */
export const wholeAmount = (amount?: Typed): number =>
  Number.parseInt(String(amount ?? ''), 10) || 0;

/** An amount as the store shows it everywhere: its currency's short sign and two decimals. */
export const showAmount = (amount: Typed, currencyCode: string): string =>
  isolated(
    formatCurrency(
      Number(amount) || 0,
      'en',
      getCurrencySymbol(currencyCode, 'narrow'),
      currencyCode,
      '1.2-2',
    ),
  );
