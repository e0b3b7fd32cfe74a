import { Pipe, type PipeTransform } from '@angular/core';

/** The people whose name or phone number contains the search text. */
@Pipe({ name: 'searchFilter' })
export class SearchFilterPipe implements PipeTransform {
  transform<T extends { data: { name?: string; phoneNo?: string } }>(
    users: T[],
    search?: string,
  ): T[] {
    if (!search) return users;
    const wanted = search.toLocaleLowerCase();
    const holds = (text = '') => text.toLocaleLowerCase().includes(wanted);
    return users.filter(({ data }) => holds(data.name) || holds(data.phoneNo));
  }
}
