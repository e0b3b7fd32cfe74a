import { Pipe, type PipeTransform } from '@angular/core';
import { lineName } from '../../../common/line-name.ts';

/** Shows the name of a line in a cart, a checkout or an order. */
@Pipe({ name: 'lineName' })
export class LineNamePipe implements PipeTransform {
  readonly transform = lineName;
}

/** Lists the names of all lines, separated by commas. */
@Pipe({ name: 'lineNames' })
export class LineNamesPipe implements PipeTransform {
  transform(lines: Parameters<typeof lineName>[0][]): string {
    return lines.map(lineName).join(', ');
  }
}
