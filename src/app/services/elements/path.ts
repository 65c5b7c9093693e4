import { ELEMENTS, type ElementKind, PLACES } from './kinds';

/**
 * SQL for a part of the path by which lists name a record: the place that its column names, such as
 * "HQ->". One that isn't known adds nothing.
 */
export function pathPart(
  kind: ElementKind,
  column: string,
  place: 'objekte' | 'gebaeude' | 'raeume' | 'anlagen',
): string {
  const { table, name } = PLACES[place];
  const named = `SELECT P.${name} || '->' FROM ${table} AS P`;
  return `ifnull((${named} WHERE P.id = ${ELEMENTS[kind].table}.${column}), '')`;
}

const BETWEEN = '->';

/** Where a record is, for the screen. */
export const pathText = (path: string | null) => (path ?? '').replaceAll(BETWEEN, '\u00a0› ');

/**
 * A path that ends with the record's own name, in two parts. Without a name its code stands for it, or else
 * the place.
 */
export function nameAndPlace(
  path: string | null,
  code: string | null,
): readonly [name: string, place: string] {
  const parts = (path ?? '').split(BETWEEN);
  const name = parts.pop() || code;
  const place = pathText(parts.join(BETWEEN));
  return name ? [name, place] : [place, ''];
}
