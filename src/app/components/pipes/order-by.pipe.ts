/*
 * Hands a template's list to `sortItems`, which reorders that same array at each change detection;
 * null and undefined pass through.
 */
import { Pipe, type PipeTransform } from '@angular/core';

import { sortItems } from './lists';

/** Sorts the caller's own list. Only "ASC" sorts ascending. */
@Pipe({ name: 'orderBy', pure: false })
export class OrderByPipe implements PipeTransform {
  transform<T>(list: T[], orderField: keyof T & string, order?: string): T[];
  transform<T>(
    list: T[] | null | undefined,
    orderField: keyof T & string,
    order?: string,
  ): T[] | null | undefined;
  transform<T>(
    list: T[] | null | undefined,
    orderField: keyof T & string,
    order?: string,
  ): T[] | null | undefined {
    // An omitted order is undefined and therefore sorts descending.
    return list && sortItems(list, orderField, order === 'ASC');
  }
}
