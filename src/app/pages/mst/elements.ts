import type { TranslateService } from '@ngx-translate/core';

import type { Db } from '../../services/db/db.service';
import { PLACE_BY_MST, PLACES } from '../../services/elements/kinds';
import type { ElementColumn } from '../../services/evaluation/checks/kinds';
import type { LeftForm, Where } from '../../services/unfinished/left-forms';
import type { MstElement } from './check-mst';
import { elementPaths, withPath } from './element-path';

/** Where a record names its element: in one of the columns, or in none when it is the object itself. */
export type Placed = Readonly<Record<ElementColumn, number | null>>;

/** Where several columns are filled, the first of these counts. */
const INSIDE = [PLACES.anlagen, PLACES.teile, PLACES.raeume, PLACES.gebaeude] as const;

/** The other pages write the names in their own ways. What isn't known here is an object. */
export function placeCalled(name: string) {
  const word = name.toLowerCase();
  return INSIDE.find(({ typ, mst }) => [typ, mst.toLowerCase()].includes(word)) ?? PLACES.objekte;
}

/** What a new record is on. */
export function placedOn(
  typ: string,
  element: number,
  objekt_id: number,
): Record<keyof Placed, number> {
  const place = { objekt_id, gebaeude_id: 0, raum_id: 0, anlage_id: 0, teil_id: 0 };
  const { column } = placeCalled(typ);
  return column === 'objekt_id' ? place : { ...place, [column]: element };
}

/** What new records begin with, as far as their forms have it in common. */
interface Begun {
  readonly typ?: string;
  readonly selectedItem: number;
  readonly selectedObjekt_id: number;
}

/** What the form of a new record opens with again. Nothing when its element is gone: another is chosen. */
export function begunAgain<Info extends object>({ opened, where }: LeftForm): Info | undefined {
  const info = opened as Begun;
  const { column } = placeCalled(info.typ ?? '');
  const selectedObjekt_id = where.objekt_id;
  if (column !== 'objekt_id') {
    const selectedItem = where[column as keyof Where];
    return selectedItem
      ? ({ ...info, selectedItem, selectedObjekt_id } as object as Info)
      : undefined;
  }
  if (info.selectedObjekt_id && !selectedObjekt_id) return undefined;
  // of an evaluation it can be a category
  const isObject = info.selectedItem === info.selectedObjekt_id;
  const selectedItem = isObject ? selectedObjekt_id : info.selectedItem;
  return { ...info, selectedItem, selectedObjekt_id } as object as Info;
}

/** The element that a record is on, as its form says it. */
export function elementOf(record: Placed): { typ: MstElement; id: number } {
  const { mst, column } = INSIDE.find((each) => Number(record[each.column]) > 0) ?? PLACES.objekte;
  return { typ: mst, id: Number(record[column]) };
}

/** Of several columns the first one names the kind in lists: the server also sends a room's building. */
const LISTED = [PLACES.gebaeude, PLACES.raeume, PLACES.teile, PLACES.anlagen] as const;

/** Key of the element's kind, as lists say it. */
function elementLabel(record: Placed): string {
  return (LISTED.find(({ column }) => record[column]) ?? PLACES.objekte).label;
}

/** Reads once what lists say about the elements of these records: the kind, and where it is. */
export async function elementTexts(
  db: Db,
  translate: TranslateService,
  records: readonly Placed[],
): Promise<(record: Placed) => string> {
  if (!records.length) return () => '';
  const pathOf = await elementPaths(db, records);
  // there can be thousands of records
  const kinds = translate.instant(Object.values(PLACES).map(({ label }) => label));
  return (record) => withPath(kinds[elementLabel(record)], pathOf(record));
}

/** That of the object when the element isn't on the device; empty without that too. */
export async function nameWhere(
  db: Db,
  { typ, id }: { typ: MstElement; id: number },
  objekt_id: number | null,
): Promise<string> {
  return (await elementName(db, typ, id)) || elementName(db, 'Objekt', objekt_id ?? 0);
}

/** Empty when the element isn't on the device. */
export async function elementName(db: Db, typ: MstElement, id: number): Promise<string> {
  const { table, name } = PLACE_BY_MST[typ];
  const { rows } = await db.query<{ name: string | null }>({
    sql: `SELECT ${name} AS name FROM ${table} WHERE id = ?`,
    parameters: [id],
  });
  return rows.at(0)?.name ?? '';
}
