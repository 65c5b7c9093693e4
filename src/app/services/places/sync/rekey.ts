import { sql } from 'kysely';

import type { RowUpdate } from '../../db/schema';
import { type BatchElement, qb, type Statement } from '../../db/statements';
import { type PlaceKind, PLACES } from '../../elements/kinds';
import { OF_SERVER, OF_UNCLEAR } from '../../elements/notes';
import type { IdColumn } from '../../elements/references';
import { FLOOR_PHOTOS, sqlList } from '../../pictures/kinds';
import type { IdPair } from '../../transfer/upload/id-pairs';

/** What becomes of the records on the device once the server has them. */
export interface Aftermath {
  /** Their photos are due now; otherwise they stay on the device. */
  readonly tosend: boolean;
  /** 0: none counts as changed any more. 1: those new to the server do, and the others as before. */
  readonly mark?: 0 | 1;
  /** The server's reply has named them as they went up. */
  readonly named?: boolean;
}

/** What the server doesn't take over from a record that is new to it. */
const created: { [K in PlaceKind]?: RowUpdate<(typeof PLACES)[K]['table']> } = {
  objekte: {
    adress_id: 0,
    pdf_protection: 'a:0:{}',
    showwatermark: 0,
    module: '',
    archiv: 0,
    sibling: '',
    kv: '',
    qc: 0,
    qs: 0,
    pos: 0,
    in_bearbeitung: 1,
  },
  raeume: { archiviert: 0, in_bearbeitung: 0 },
  anlagen: { archiviert: 0, in_bearbeitung: 0 },
};

/**
 * Gives the records the server's ids, with everything that refers to them. The statements belong
 * into one transaction. All ids change at once: one by one, a new id that equals the next old one
 * would be changed again.
 *
 * `again` are the records that the next upload has to take along, because they were changed while
 * they were on their way or lack their floor there: they stay marked.
 */
export function rekey(
  kind: PlaceKind,
  pairs: readonly IdPair[],
  { tosend, mark }: Aftermath,
  again: ReadonlySet<number>,
): BatchElement[] {
  const { table, references, bilder } = PLACES[kind];
  const rows = pairs.map(({ altID, neuID, neuGeschossID = 0 }) => [
    altID,
    neuID,
    neuGeschossID,
    Number(again.has(altID)),
  ]);
  const change = (set: object, which: string) =>
    qb
      .updateTable(table as 'vrk_raumbuch')
      .set(set)
      .where(sql<boolean>`id IN (SELECT neu FROM neue_ids WHERE ${sql.raw(which)})`);
  const sent = `neu NOT IN (SELECT onlineid FROM bilder_protokoll
    WHERE tosend = 0 AND tp IN (${sqlList(bilder)}))`;
  const hasMark = kind === 'raeume' || kind === 'anlagen';

  return [
    statement(`CREATE TEMP TABLE neue_ids
      (alt INTEGER PRIMARY KEY, neu INTEGER, geschoss INTEGER, again INTEGER)`),
    { sql: 'INSERT INTO neue_ids VALUES (?, ?, ?, ?)', rows },
    photos(bilder, tosend),
    answered(kind, mark === 0),
    ...references.map(follow),
    // out of the way first: a new id may be the old one of another record
    statement(`UPDATE ${table} SET id = -id WHERE id IN (${ids('alt <> neu')})`),
    statement(`UPDATE ${table} SET (id, online_id) =
      (SELECT neu, neu FROM neue_ids WHERE alt = -${table}.id) WHERE id < 0`),
    ...(created[kind] ? [change(created[kind], 'alt <> neu')] : []),
    // photos that stay on the device still count
    ...(tosend
      ? [change({ bilder: 0 }, sent), change({ bildernamen: '' }, `${sent} AND alt <> neu`)]
      : []),
    ...(hasMark && mark !== undefined
      ? [change({ in_bearbeitung: mark }, mark ? 'alt <> neu' : 'true')]
      : []),
    ...(hasMark ? [change({ in_bearbeitung: 1 }, 'again')] : []),
    ...(kind === 'teile' ? [markPlant] : []),
    ...(kind === 'raeume' ? [floors, floorsUnmarked] : []),
    statement('DROP TABLE neue_ids'),
  ];
}

const ids = (which: string) => `SELECT alt FROM neue_ids WHERE ${which}`;

/**
 * The server's word on the floor of a room holds, unless that floor isn't here or it doesn't know the
 * one that the room is on.
 */
const floors = statement(`UPDATE vrk_raumbuch SET geschoss = neue_ids.geschoss
  FROM neue_ids WHERE vrk_raumbuch.id = neu AND alt <> neu
    AND neue_ids.geschoss IN (SELECT id FROM vrk_raumbuch)
    AND vrk_raumbuch.geschoss NOT IN (SELECT id FROM vrk_raumbuch WHERE online_id = 0)`);

/** No list shows floors, so nothing would ever clear their mark. */
const floorsUnmarked = statement(`UPDATE vrk_raumbuch SET in_bearbeitung = 0
  WHERE geschoss = 0 AND id IN (SELECT neu FROM neue_ids)`);

/** A component that was changed is marked by its installation. */
const markPlant = statement(`UPDATE vrk_anlagen SET in_bearbeitung = 1 WHERE id IN
  (SELECT anlage_id FROM vrk_anlagen_teile JOIN neue_ids ON neu = id WHERE again)`);

/** Until its folder has moved, a photo names its record by `lokalid`, which may be outdated. */
export const PHOTO_OWNER = 'CASE WHEN onlineid > 0 THEN onlineid ELSE lokalid END';

/** The server has them as they were sent. Of those that are done with, only what it has stays noted. */
function answered(kind: PlaceKind, done: boolean): Statement {
  return {
    // an inner SELECT that names a column of the notes would run anew for each of them
    sql: `DELETE FROM lokal_notes WHERE kind = ? AND NOT ${OF_SERVER} AND (
      ((note = 'notLocked' OR ${OF_UNCLEAR}) AND record_id IN (${ids('true')}))
      OR (? AND record_id IN (${ids('NOT again')})))`,
    parameters: [kind, Number(done)],
  };
}

function photos(kinds: readonly string[], tosend: boolean): Statement {
  return {
    sql: `UPDATE bilder_protokoll
      SET onlineid = (SELECT neu FROM neue_ids WHERE alt = ${PHOTO_OWNER}),
        tosend = (? AND tp <> '${FLOOR_PHOTOS}')
      WHERE tp IN (${sqlList(kinds)}) AND ${PHOTO_OWNER} IN (${ids('true')})`,
    parameters: [Number(tosend)],
  };
}

function follow({ table, fieldname, where = 'true', list }: IdColumn): Statement {
  const column = `${table}."${fieldname}"`;
  if (!list)
    return statement(`UPDATE ${table}
      SET "${fieldname}" = (SELECT neu FROM neue_ids WHERE alt = ${column})
      WHERE ${column} IN (${ids('alt <> neu')}) AND ${where}`);

  const items = `json_each(CASE WHEN json_valid(${column}) THEN ${column} ELSE '[]' END) AS item`;
  // ids stand in these lists as numbers or as texts, and are looked for as what they are
  return statement(`UPDATE ${table}
    SET "${fieldname}" = (SELECT json_group_array(CASE
        WHEN neu IS NULL THEN item.value
        WHEN item.type = 'text' THEN CAST(neu AS TEXT)
        ELSE neu END)
      FROM ${items} LEFT JOIN neue_ids ON alt = CAST(item.value AS INTEGER))
    WHERE ${where} AND EXISTS (SELECT 1 FROM ${items}
      WHERE CAST(item.value AS INTEGER) IN (${ids('alt <> neu')}))`);
}

function statement(text: string): Statement {
  return { sql: text, parameters: [] };
}
