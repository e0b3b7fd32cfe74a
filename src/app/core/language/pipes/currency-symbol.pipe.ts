import { Pipe, type PipeTransform } from '@angular/core';
import { currencySign } from '../money';

/** Shows a currency's symbol, or its code if it has none. For amounts, use `showAmount`. */
@Pipe({ name: 'currencySymbol', pure: false })
export class CurrencySymbolPipe implements PipeTransform {
  transform = currencySign;
}
