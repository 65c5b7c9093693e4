import { type ColumnName, columnsOf, TABLE_NAMES, type TableName } from '../db/schema';
import type { PlaceKind } from './kinds';

/** How tickets and evaluations name the kind of their elements. */
export type ElementTyp = 'objekt' | 'gebaeude' | 'raum' | 'anlage' | 'teil';

/** A column that holds ids of one kind of record. */
export type IdColumn = {
  [T in TableName]: { readonly table: T; readonly fieldname: ColumnName<T> };
}[TableName] & {
  /** Where the column holds ids of several kinds: the rows with one of this kind. */
  readonly where?: string;
  /** The column holds a JSON list of ids. */
  readonly list?: true;
};

/** Photos whose `objekt_id` is an object. Of these it is the evaluation or activity. */
export const WITH_OBJECT = `tp NOT IN ('qcstobilder', 'aktstobilder', 'zbmglbilder', 'qcmglbilder',
  'mnbilder', 'qcmnbilder', 'zbmnbilder', 'stmnbilder', 'fragenbilder', 'fragenbilderrb',
  'fragenbilderab', 'fragenbilderbb', 'qcrbilder', 'qcabilder', 'txbilder')`;

/** Where a fault can be, from the widest place to the narrowest. */
const PLACES_OF_FAULT = ['geb_id', 'raum_id', 'anlage_id', 'teil_id'] as const;

/*
 * All that must follow when a record gets another id, by its kind: whatever has one of these names, and
 * what is told otherwise. What the row of another table tells stands before that table, which would have
 * changed by then.
 */

export const objekteMap: readonly IdColumn[] = [
  ...besides('objekte'),
  ...byTyp('objekt'),
  { table: 'bilder_protokoll', fieldname: 'objekt_id', where: WITH_OBJECT },
  ...everywhere('objekt_id'),
  { table: 'vrk_spezifikation_value_objekte', fieldname: 'target_id' },
];

/** Buildings: three names for one thing. */
export const gebaeudeMap: readonly IdColumn[] = [
  ...besides('gebaeude'),
  ...byTyp('gebaeude'),
  ...photosOfFaults('geb_id'),
  ...everywhere('geb_id'),
  { table: 'vrk_raumbuch', fieldname: 'gebaeude' },
  ...everywhere('gebaeude_id'),
  { table: 'vrk_spezifikation_value_geb', fieldname: 'target_id' },
];

/** Floors and rooms. */
export const raumeMap: readonly IdColumn[] = [
  ...besides('raeume'),
  ...byTyp('raum'),
  ...photosOfFaults('raum_id'),
  ...photosOfAnswers('raum_id', "'fragenbilderrb', 'qcrbilder'"),
  ...everywhere('raum_id'),
  ...everywhere('geschoss'),
  { table: 'vrk_spezifikation_value_raum', fieldname: 'target_id' },
];

export const anlagenMap: readonly IdColumn[] = [
  ...besides('anlagen'),
  ...byTyp('anlage'),
  ...photosOfFaults('anlage_id'),
  ...photosOfAnswers('anlage_id', "'fragenbilderab', 'qcabilder'"),
  ...everywhere('anlage_id'),
  { table: 'vrk_spezifikation_value_anlagen', fieldname: 'target_id' },
];

export const bauteileMap: readonly IdColumn[] = [
  ...besides('teile'),
  ...photosOfFaults('teil_id'),
  ...photosOfAnswers('teil_id', "'fragenbilderbb'"),
  ...everywhere('teil_id'),
  { table: 'vrk_spezifikation_value_bauteile', fieldname: 'target_id' },
];

/** Selects all ids that the column holds. */
export function idsIn({
  table,
  fieldname,
  where = 'true',
  list,
}: Pick<IdColumn, 'where' | 'list'> & { table: string; fieldname: string }): string {
  if (!list) return `SELECT "${fieldname}" AS id FROM ${table} WHERE ${where}`;
  const items = `json_each(iif(json_valid("${fieldname}"), "${fieldname}", '[]')) AS item`;
  return `SELECT CAST(item.value AS INTEGER) AS id FROM ${table}, ${items} WHERE ${where}`;
}

/** All columns of this name. Of a photo only its kind tells what they mean. */
function everywhere(fieldname: string): IdColumn[] {
  return TABLE_NAMES.filter((table) => table !== 'bilder_protokoll')
    .filter((table) => (columnsOf(table) as string[]).includes(fieldname))
    .map((table) => ({ table, fieldname }) as IdColumn);
}

/** What guards the records themselves, and what their forms were left with. */
function besides(kind: PlaceKind): IdColumn[] {
  const ofKind = { fieldname: 'record_id', where: `kind = '${kind}'` } as const;
  return [
    { table: 'lokal_notes', ...ofKind },
    { table: 'lokal_unfinished', ...ofKind },
  ];
}

function byTyp(typ: ElementTyp): IdColumn[] {
  return [
    {
      table: 'bilder_protokoll',
      fieldname: 'itemid',
      where: `tp = 'ticketbilder' AND EXISTS (SELECT 1 FROM vrk_ticket T
        WHERE T.id = lokalid AND T.target = itemid AND T.typ = '${typ}')`,
    },
    { table: 'vrk_ticket', fieldname: 'target', where: `typ = '${typ}'` },
    {
      table: 'vrk_raumbuch_quickcheck',
      fieldname: 'elemente',
      where: `typ = '${typ}'`,
      list: true,
    },
    {
      table: 'vrk_zustandsbewertung',
      fieldname: 'elemente',
      where: `zb_typ = '${typ}'`,
      list: true,
    },
  ];
}

/**
 * The element of a fault that was new when its photo was taken. Where its room and its installation
 * have the same number, the photo means the installation, as the narrower one.
 */
function photosOfFaults(column: (typeof PLACES_OF_FAULT)[number]): IdColumn[] {
  const narrower = PLACES_OF_FAULT.slice(PLACES_OF_FAULT.indexOf(column) + 1);
  const others = narrower.map((name) => ` AND S.${name} IS NOT itemid`).join('');
  const where = `tp IN ('stobilder', 'qcstobilder', 'aktstobilder')
    AND EXISTS (SELECT 1 FROM vrk_stoerung S
      WHERE S.id = lokalid AND S.${column} = itemid${others})`;
  return [{ table: 'bilder_protokoll', fieldname: 'itemid', where }];
}

/** The element that the photographed question was asked about. */
function photosOfAnswers(column: 'raum_id' | 'anlage_id' | 'teil_id', kinds: string): IdColumn[] {
  const ofTask = `tp = 'txbilder' AND EXISTS (SELECT 1 FROM vrk_tx_questions Q
    WHERE Q.tx_id = onlineid AND Q.txq_quest_id = lokalid AND Q.${column} = itemid)`;
  return [
    { table: 'bilder_protokoll', fieldname: 'itemid', where: `tp IN (${kinds})` },
    { table: 'bilder_protokoll', fieldname: 'itemid', where: ofTask },
  ];
}
