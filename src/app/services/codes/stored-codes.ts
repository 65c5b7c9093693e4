import type { Db } from '../db/db.service';
import { type BatchElement, qb } from '../db/statements';
import { ELEMENTS } from '../elements/kinds';
import { addNotes } from '../elements/notes';
import { PATH_TO } from '../elements/path';
import { atRest } from '../elements/upload-state';
import { buildingOfRoom, placedRooms } from '../places/placed-rooms';
import { type CodedPlace, placeWithCode } from './places-with-code';

/** What can carry a code. */
export type CodeKind = 'anlagen' | 'teile' | 'raeume' | 'energie' | 'equipment';

/**
 * Does a change mark the record for the next upload? With `atRest` only while its object isn't out
 * for data collection: that goes up as a whole, and a form can outlive it.
 */
export type Marks = boolean | 'atRest';

export interface WithCode {
  readonly id: number;
  readonly barcode: string | null;
}

/** The record's code, or nothing: older records hold the word in place of one. */
export function ownCode({ barcode }: Pick<WithCode, 'barcode'>): string {
  return barcode === 'undefined' ? '' : (barcode ?? '');
}

/** It looks like one that a form gives to new records: the user's id, and seconds. */
export const isMadeUp = (code: string, userId: number): boolean =>
  new RegExp(`^${userId}\\d{10}$`).test(code);

export interface BarcodeElement {
  id: number;
  name: string;
  objekt_id: number;
  anlage_id: number;
  teil_id: number;
  raum_id: number;
}

const NOTHING: BarcodeElement = {
  id: 0,
  name: '',
  objekt_id: 0,
  anlage_id: 0,
  teil_id: 0,
  raum_id: 0,
};

/** What has this code, looked for as `placeWithCode` does. `id` 0 is none. */
export async function getElementbyBarcode(
  db: Db,
  code: string,
  kinds: Iterable<CodedPlace>,
): Promise<BarcodeElement> {
  const place = code && (await placeWithCode(db, code, kinds));
  if (!place) return NOTHING;
  const { id, name, objekt_id, typ } = place;
  return { ...NOTHING, id, name: name ?? '', objekt_id, [`${typ}_id`]: id };
}

/** A record with its own columns, and where it is. */
export interface Coded {
  readonly id: number;
  readonly path?: string | null;
}

/**
 * The records with this code, except for the one with the given id. Floors are among the rooms, as their
 * labels look the same.
 */
export async function checkbarcode(
  db: Db,
  kind: CodeKind,
  barcode: string,
  elementid = 0,
): Promise<Coded[]> {
  const path = kind === 'equipment' || kind === 'energie' ? 'bezeichnung2' : PATH_TO[kind];
  const { rows } = await db.query<Coded>({
    sql: `SELECT *, ${path} AS path FROM ${ELEMENTS[kind].table}
      WHERE barcode = ? AND id <> ? AND ${kind === 'raeume' ? 'archiviert = 0' : 'true'}
      ORDER BY id`,
    parameters: [barcode, elementid],
  });
  return rows;
}

/** The room with this code, of several the first one by name. */
export async function roomWithCode(db: Db, code: string) {
  const { rows } = await db.query(
    placedRooms
      .select(['raum.id', 'raum.bezeichnung', 'raum.geschoss', 'raum.objekt_id'])
      .select(buildingOfRoom.as('gebaeude'))
      .where('raum.barcode', '=', code)
      .where('raum.geschoss', '>', 0)
      .where('raum.archiviert', '=', 0)
      .orderBy('raum.bezeichnung')
      .limit(1),
  );
  return rows.at(0);
}

/** Puts a code on a stored record: one that was scanned, or whose label has yet to be printed. */
export function setCode(kind: CodeKind, { id, barcode }: WithCode): BatchElement[] {
  const code = qb.updateTable(ELEMENTS[kind].table).set({ barcode }).where('id', '=', id);
  return [code, ...setPrinted(kind, id, 0), addNotes('labelled', kind, [id])];
}

/** A form may show a new code that was never saved. */
export async function hasCode(db: Db, kind: CodeKind, { id, barcode }: WithCode): Promise<boolean> {
  const { rows } = await db.query(
    qb.selectFrom(ELEMENTS[kind].table).select('barcode').where('id', '=', id),
  );
  return rows[0]?.barcode === barcode;
}

/** After a print. Only installations and their components remember it. */
export function setPrinted(kind: CodeKind, id: number, printed: 0 | 1): BatchElement[] {
  if (kind !== 'anlagen' && kind !== 'teile') return [];
  return [qb.updateTable(ELEMENTS[kind].table).set({ printed }).where('id', '=', id)];
}

/** A component has no mark of its own: it goes up with its installation. */
export function setChanged(kind: CodeKind, id: number, marks: Marks = true): BatchElement[] {
  if (!marks) return [];
  const anlage = qb.selectFrom('vrk_anlagen_teile').select('anlage_id').where('id', '=', id);
  const table = kind === 'teile' ? 'vrk_anlagen' : (ELEMENTS[kind].table as 'vrk_anlagen');
  const mark = qb
    .updateTable(table)
    .set({ in_bearbeitung: 1 })
    .where('id', 'in', kind === 'teile' ? anlage : [id]);
  return [marks === 'atRest' ? mark.where('objekt_id', 'in', atRest) : mark];
}
