import { Pipe, type PipeTransform } from '@angular/core';
import { lineName } from '../../../common/line-name.ts';

/** The name of a line, wherever it stands: in the cart, at checkout and in orders. */
@Pipe({ name: 'lineName' })
export class LineNamePipe implements PipeTransform {
  readonly transform = lineName;
}
