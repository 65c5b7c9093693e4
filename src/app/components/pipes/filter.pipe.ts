import { Pipe, type PipeTransform } from '@angular/core';

import { filterItems } from './lists';

type Arguments<T> =
  Parameters<typeof filterItems<T>> extends [unknown, ...infer Rest] ? Rest : never;

/** Not pure: pages change records in place, and the next refresh must show it. */
@Pipe({ name: 'filter', pure: false })
export class FilterPipe implements PipeTransform {
  transform<T>(list: T[], ...how: Arguments<T>): T[];
  transform<T>(list: T[] | null | undefined, ...how: Arguments<T>): T[] | null | undefined;
  transform<T>(list: T[] | null | undefined, ...how: Arguments<T>): T[] | null | undefined {
    return list && filterItems(list, ...how);
  }
}
