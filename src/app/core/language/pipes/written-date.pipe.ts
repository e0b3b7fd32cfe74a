import { Pipe, type PipeTransform } from '@angular/core';
import { inWords } from '../date-words';
import { isolated } from '../language';

/** A date or time that a record holds as an English text, in the app's language: "08:30 PM", "Friday". */
@Pipe({ name: 'writtenDate', pure: false })
export class WrittenDatePipe implements PipeTransform {
  transform(written: string | number | null | undefined): string {
    return isolated(inWords(String(written ?? '')));
  }
}
