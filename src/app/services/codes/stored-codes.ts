import { sql } from 'kysely';

import type { Db } from '../db/db.service';
import { type BatchElement, qb } from '../db/statements';

const TABLES = {
  anlage: 'vrk_anlagen',
  bauteil: 'vrk_anlagen_teile',
  raum: 'vrk_raumbuch',
  energie: 'vrk_energie',
  equipment: 'vrk_equipment',
} as const;

/** What can carry a code. */
export type CodeKind = keyof typeof TABLES;

interface WithCode {
  readonly id: number;
  readonly barcode: string | null;
}

/** The records with this code, except for the one with the given id. */
export async function checkbarcode(
  db: Db,
  typ: 'anlage' | 'bauteil' | 'raum',
  barcode: string,
  elementid = 0,
): Promise<{ id: number; bezeichnung: string | null }[]> {
  const name = typ === 'anlage' ? 'name' : 'bezeichnung';
  const { rows } = await db.query(
    qb
      .selectFrom(TABLES[typ])
      .select(['id', sql.ref<string | null>(name).as('bezeichnung')])
      .where('barcode', '=', barcode)
      .where('id', '!=', elementid),
  );
  return rows;
}

/** Where the room with this code is; the building is that of its floor. */
export async function roomWithCode(db: Db, code: string) {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_raumbuch as raum')
      .innerJoin('vrk_raumbuch as etage', 'etage.id', 'raum.geschoss')
      .select(['raum.id', 'raum.bezeichnung', 'raum.geschoss', 'raum.objekt_id', 'etage.gebaeude'])
      .where('raum.barcode', '=', code)
      .limit(1),
  );
  return rows.at(0);
}

/**
 * Puts a code on a stored record, whose label has yet to be printed. With `marks` the record waits
 * for its upload; what goes up with its whole object needs no mark.
 */
export async function updateBarcode(
  db: Db,
  typ: CodeKind,
  { id, barcode }: WithCode,
  marks: boolean,
): Promise<void> {
  const code = qb.updateTable(TABLES[typ]).set({ barcode }).where('id', '=', id);
  await db.querybatch([code, ...setPrinted(typ, id, 0), ...(marks ? [setChanged(typ, id)] : [])]);
}

/** What a label says is stored: a form may show a new code that was never saved. */
export async function keepBarcode(
  db: Db,
  typ: CodeKind,
  record: WithCode,
  marks: boolean,
): Promise<void> {
  const { rows } = await db.query(
    qb.selectFrom(TABLES[typ]).select('barcode').where('id', '=', record.id),
  );
  if (rows[0]?.barcode !== record.barcode) await updateBarcode(db, typ, record, marks);
}

/** After a print. Only installations and their components remember it. */
export async function updatePrinted(
  db: Db,
  typ: CodeKind,
  id: number,
  marks: boolean,
): Promise<void> {
  const printed = setPrinted(typ, id, 1);
  if (printed.length) await db.querybatch([...printed, ...(marks ? [setChanged(typ, id)] : [])]);
}

function setPrinted(typ: CodeKind, id: number, printed: 0 | 1): BatchElement[] {
  if (typ !== 'anlage' && typ !== 'bauteil') return [];
  return [qb.updateTable(TABLES[typ]).set({ printed }).where('id', '=', id)];
}

/** A component has no mark of its own: it goes up with its installation. */
export function setChanged(typ: CodeKind, id: number): BatchElement {
  if (typ !== 'bauteil')
    return qb.updateTable(TABLES[typ]).set({ in_bearbeitung: 1 }).where('id', '=', id);
  const anlage = qb.selectFrom('vrk_anlagen_teile').select('anlage_id').where('id', '=', id);
  return qb.updateTable('vrk_anlagen').set({ in_bearbeitung: 1 }).where('id', 'in', anlage);
}
