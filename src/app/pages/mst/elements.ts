import type { TranslateService } from '@ngx-translate/core';

import type { Db } from '../../services/db/db.service';
import { type PlaceKind, PLACES } from '../../services/elements/kinds';
import type { MstElement } from '../../services/transfer/modules/check-mst';

/** What faults, defects and tickets are reported on, by the names that their pages use. */
export const MST_ELEMENTS: Readonly<Record<MstElement, PlaceKind>> = {
  Anlage: 'anlagen',
  Bauteil: 'teile',
  Raum: 'raeume',
  Gebaeude: 'gebaeude',
  Objekt: 'objekte',
};

/** Where a record names its element: in one of the columns, or in none when it is the object itself. */
export interface Placed {
  readonly objekt_id: number | null;
  readonly gebaeude_id: number | null;
  readonly raum_id: number | null;
  readonly anlage_id: number | null;
  readonly teil_id: number | null;
}

const COLUMNS = [
  ['Anlage', 'anlage_id'],
  ['Bauteil', 'teil_id'],
  ['Raum', 'raum_id'],
  ['Gebaeude', 'gebaeude_id'],
] as const;

/** The other pages write the names in their own ways. What isn't known here is an object. */
export function elementTyp(name: string): MstElement {
  const typ = name.toLowerCase() === 'teil' ? 'bauteil' : name.toLowerCase();
  return COLUMNS.find(([each]) => each.toLowerCase() === typ)?.[0] ?? 'Objekt';
}

/** Where records name an element of this kind. */
export function elementColumn(name: string): keyof Placed {
  return COLUMNS.find(([typ]) => typ === elementTyp(name))?.[1] ?? 'objekt_id';
}

/** What a new record is on. */
export function placedOn(
  typ: string,
  element: number,
  objekt_id: number,
): Record<keyof Placed, number> {
  const place = { objekt_id, gebaeude_id: 0, raum_id: 0, anlage_id: 0, teil_id: 0 };
  const column = elementColumn(typ);
  return column === 'objekt_id' ? place : { ...place, [column]: element };
}

/** The element that a record is on, as its form says it. */
export function elementOf(record: Placed): { typ: MstElement; id: number } {
  const found = COLUMNS.find(([, column]) => Number(record[column]) > 0);
  return found
    ? { typ: found[0], id: Number(record[found[1]]) }
    : { typ: 'Objekt', id: Number(record.objekt_id) };
}

/** Key of the element's kind, as lists say it: the server also names the building of a room. */
export function elementLabel({ gebaeude_id, raum_id, teil_id, anlage_id }: Placed): string {
  if (gebaeude_id) return PLACES.gebaeude.label;
  if (raum_id) return PLACES.raeume.label;
  if (teil_id) return PLACES.teile.label;
  return anlage_id ? PLACES.anlagen.label : PLACES.objekte.label;
}

/** From a building to what stands in it. */
const INWARDS = ['gebaeude_id', 'raum_id', 'anlage_id', 'teil_id'] as const;

const NAMES = COLUMNS.map(([typ, column]) => {
  const { table, name } = PLACES[MST_ELEMENTS[typ]];
  return `SELECT '${column}' AS place, id, ${name} AS name FROM ${table}
    WHERE id IN (SELECT value FROM json_each(?))`;
}).join(' UNION ALL ');

/**
 * Reads once what lists say about the elements of these records: the kind, and by name what the device
 * knows, such as "Raum – Flur".
 */
export async function elementTexts(
  db: Db,
  translate: TranslateService,
  records: readonly Placed[],
): Promise<(record: Placed) => string> {
  if (!records.length) return () => '';
  const ids = COLUMNS.map(([, column]) => [...new Set(records.map((record) => record[column]))]);
  const { rows } = await db.query<{ place: keyof Placed; id: number; name: string | null }>({
    sql: NAMES,
    parameters: ids.map((each) => JSON.stringify(each)),
  });
  const names = INWARDS.map((column) => {
    const known = rows.filter(({ place, name }) => place === column && name);
    return [column, new Map(known.map(({ id, name }) => [id, name]))] as const;
  });
  // there can be thousands of records
  const kinds = translate.instant(Object.values(PLACES).map(({ label }) => label));
  return (record) => {
    const known = names.flatMap(([column, name]) => name.get(record[column]!) ?? []);
    const kind = kinds[elementLabel(record)];
    return known.length ? `${kind}\u00a0– ${known.join('\u00a0› ')}` : kind;
  };
}

/** Empty when the element is no longer on the device. */
export async function elementName(db: Db, typ: MstElement, id: number): Promise<string> {
  const { table, name } = PLACES[MST_ELEMENTS[typ]];
  const { rows } = await db.query<{ name: string | null }>({
    sql: `SELECT ${name} AS name FROM ${table} WHERE id = ?`,
    parameters: [id],
  });
  return rows.at(0)?.name ?? '';
}
