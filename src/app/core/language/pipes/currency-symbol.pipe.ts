import { Pipe, type PipeTransform } from '@angular/core';
import { currencySign } from '../money';

/** A currency's sign; a code without one stays as it is. For amounts there is `showAmount`. */
@Pipe({ name: 'currencySymbol', pure: false })
export class CurrencySymbolPipe implements PipeTransform {
  transform = currencySign;
}
