import { ELEMENTS, type ElementKind, type PlaceKind, PLACES } from './kinds';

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

const OF_PLANT = `${pathPart('anlagen', 'objekt_id', 'objekte')} ||
  ${pathPart('anlagen', 'geb_id', 'gebaeude')}`;

/** SQL for the path of a place, without its own name. */
export const PATH_TO: Record<PlaceKind, string> = {
  objekte: "''",
  gebaeude: pathPart('gebaeude', 'objekt_id', 'objekte'),
  raeume: `${pathPart('raeume', 'objekt_id', 'objekte')} ||
    ${pathPart('raeume', 'gebaeude', 'gebaeude')}`,
  anlagen: `${OF_PLANT} || ${pathPart('anlagen', 'raum_id', 'raeume')}`,
  teile: `(SELECT ${OF_PLANT} || name || '->' FROM vrk_anlagen
    WHERE vrk_anlagen.id = vrk_anlagen_teile.anlage_id)`,
};

const BETWEEN = '->';

/** Some servers write a text of digits as a number. */
type Text = string | number | null;

const partsOf = (path: Text) => String(path ?? '').split(BETWEEN);

/** Where a record is, for the screen. What has no name is left out. */
export const pathText = (path: Text) => partsOf(path).filter(Boolean).join('\u00a0› ');

/**
 * A path that ends with the record's own name, in two parts. Without a name its code stands for it, or else
 * the place.
 */
export function nameAndPlace(path: Text, code: Text): readonly [name: string, place: string] {
  const parts = partsOf(path);
  const name = parts.pop() || String(code ?? '');
  const place = pathText(parts.join(BETWEEN));
  return name ? [name, place] : [place, ''];
}
