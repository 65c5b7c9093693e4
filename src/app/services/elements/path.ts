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
