import { getCurrencySymbol } from '@angular/common';
import { LOCALE_ID, Pipe, type PipeTransform, inject } from '@angular/core';

/** A currency's sign; a code without one stays as it is. For amounts there is `showAmount`. */
@Pipe({ name: 'currencySymbol' })
export class CurrencySymbolPipe implements PipeTransform {
  private readonly locale = inject(LOCALE_ID);

  transform(code: string, format: 'narrow' | 'wide' = 'narrow', locale = this.locale): string {
    return getCurrencySymbol(code, format, locale);
  }
}
