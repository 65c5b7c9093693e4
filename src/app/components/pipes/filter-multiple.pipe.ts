/*
 * Narrows a list in a template by strict equality and, being impure, runs again at each change
 * detection.
 */
import { Pipe, type PipeTransform } from '@angular/core';

type Wanted<T> = Partial<Record<keyof T, unknown>> | null | undefined;

/** The items that have every value of the filter record. */
@Pipe({ name: 'filtermultiple', pure: false })
export class FilterMultiplePipe implements PipeTransform {
  transform<T>(list: T[], filter: Wanted<T>): T[];
  transform<T>(list: T[] | null | undefined, filter: Wanted<T>): T[] | null | undefined;
  transform<T>(list: T[] | null | undefined, filter: Wanted<T>): T[] | null | undefined {
    if (!list || !filter) return list;
    const wanted = Object.entries(filter) as [keyof T, unknown][];
    // An empty record keeps every item, in a new array. The number 5 does not match the text '5'.
    return list.filter((item) => wanted.every(([field, value]) => item[field] === value));
  }
}
