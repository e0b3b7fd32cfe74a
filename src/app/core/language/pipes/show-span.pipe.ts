import { Pipe, type PipeTransform } from '@angular/core';
import type { TimeSpan } from '../../../../../common/clock.ts';
import { showSpan } from '../dates';
import { isolateDirection } from '../language';

/** Shows a part of a day, such as a time slot. */
@Pipe({ name: 'showSpan', pure: false })
export class ShowSpanPipe implements PipeTransform {
  transform(span: Partial<TimeSpan>): string {
    return isolateDirection(showSpan(span));
  }
}
