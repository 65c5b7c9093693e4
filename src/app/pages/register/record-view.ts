import type { Category } from '../../components/places/category-tree';
import type { Choice } from '../../services/lists/search';
import { PLACE_LEVELS, PLACE_TEXTS, type PlaceLevel } from '../../services/places/place';
import type { Field, FormRecord, RecordKind } from '../record/record-kind';
import type { OpenedRecord } from './record-data';

/** What forms offer for choice; a page reads it once. */
export interface RegisterLists {
  readonly objekte: readonly { id: number; kurzname: string }[];
  readonly kategorien: readonly Category[];
  /** By the column of the field that offers them; some are there for one category only. */
  readonly choices?: Readonly<Record<string, readonly (Choice & { kat_id?: number })[]>>;
}

/** The levels of the place that the user chooses. A room is chosen by way of its floor. */
export function levelsOf({ place, placeGiven = [] }: RecordKind): PlaceLevel[] {
  const own = PLACE_LEVELS.filter((each) => place[each] ?? (each === 'etage_id' && place.raum_id));
  return own.filter((level) => !placeGiven.includes(level));
}

export function fieldsOf(
  { fields }: RecordKind,
  { online_id, tech_id }: FormRecord,
  { choices }: RegisterLists,
): Field[] {
  return fields.filter(({ input, ofCategory, column }) => {
    if (input === 'read') return online_id > 0;
    return !ofCategory || (tech_id && choices?.[column]);
  });
}

export function choicesOf(
  { column }: Field,
  { tech_id }: FormRecord,
  { choices }: RegisterLists,
): Choice[] {
  const all = choices?.[column] ?? [];
  return all.filter(({ kat_id }) => kat_id === undefined || kat_id === tech_id);
}

/**
 * Keys of the names of what has to be entered before the record can be saved: of fields that are there.
 * Places and categories are offered step by step; `group` is that of the category. What is `settled`
 * can't be entered: the server may have a record without it.
 */
export function missingIn(
  { name, fields, placeRequired }: RecordKind,
  { record, place }: OpenedRecord,
  settled: boolean,
  group = 0,
): string[] {
  const next = !settled && placeRequired.find((level) => !place[level]);
  const keys = next ? [PLACE_TEXTS[next][0]] : [];
  if (!settled && !record.tech_id) keys.push(`GENERAL.GENERAL.category${group ? '2' : ''}`);
  const { fixed, label } = fields.find(({ column }) => column === name)!;
  if (!`${record[name] ?? ''}`.trim() && !(settled && fixed)) keys.push(label);
  return keys;
}
