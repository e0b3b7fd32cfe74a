import { Pipe, type PipeTransform } from '@angular/core';
import type { TimeSpan } from '../../../../../common/clock.ts';
import { showTimeSpan } from '../dates';
import { isolateDirection } from '../language';

/** Shows a part of a day, such as a time slot. */
@Pipe({ name: 'showTimeSpan', pure: false })
export class ShowTimeSpanPipe implements PipeTransform {
  transform(span: Partial<TimeSpan>): string {
    return isolateDirection(showTimeSpan(span));
  }
}
