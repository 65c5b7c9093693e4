import type { Files } from '../app/platform/files';
import type { DbService } from '../app/services/db/db.service';
import type { TableName } from '../app/services/db/schema';
import { PLACES } from '../app/services/elements/kinds';
import { A, addPhoto, B } from './places';
import { insert } from './rows';

/** Where each piece of the work stands, by a text that is nowhere else. */
const PIECES: Readonly<Record<string, readonly [TableName, column: string]>> = {
  'changed room': ['vrk_raumbuch', 'bezeichnung'],
  'field of a changed room': ['vrk_spezifikation_value_raum', 'value'],
  'new installation': ['vrk_anlagen', 'name'],
  'field of a new installation': ['vrk_spezifikation_value_anlagen', 'value'],
  'building without rooms': ['vrk_raumbuch_gebaeude', 'bezeichnung'],
  fault: ['vrk_stoerung', 'beschreibung'],
  measure: ['vrk_massnahmen', 'beschreibung'],
  'service check': ['vrk_audits', 'name'],
  'duplicated category': ['vrk_audit_questions_dup_cat', 'name'],
  'changed object': ['vrk_objekte', 'name'],
  'new room of the object': ['vrk_raumbuch', 'bezeichnung'],
  'new field of the object': ['vrk_spezifikation_value_raum', 'value'],
  'changed field of the object': ['vrk_spezifikation_value_objekte', 'value'],
  'room.jpg': ['bilder_protokoll', 'fname'],
  'installation.jpg': ['bilder_protokoll', 'fname'],
  'fault.jpg': ['bilder_protokoll', 'fname'],
  'at an element': ['lokal_notes', 'note'],
};

export const ALL_PIECES = Object.keys(PIECES);

/** Puts unsent work of every kind on a device that holds an account: the pieces above. */
export async function addUnsentWork(db: DbService, files: Files): Promise<void> {
  const first = async (table: TableName, where: string) => {
    const { rows } = await db.query<{ id: number }>({
      sql: `SELECT id FROM ${table} WHERE ${where} ORDER BY id LIMIT 1`,
      parameters: [],
    });
    return rows[0].id;
  };
  const set = (table: TableName, id: number, column: string, text: string) =>
    db.query({
      sql: `UPDATE ${table} SET ${column} = ?, in_bearbeitung = 1 WHERE id = ?`,
      parameters: [text, id],
    });
  const field = (kind: keyof typeof PLACES) =>
    first('vrk_spezifikationen', `speztyp = '${PLACES[kind].speztyp}'`);
  const setField = async (kind: keyof typeof PLACES, target_id: number, value: string) => {
    const { values } = PLACES[kind];
    const spez_id = await field(kind);
    await db.query({
      sql: `DELETE FROM ${values} WHERE target_id = ? AND spez_id = ?`,
      parameters: [target_id, spez_id],
    });
    await insert(db, values, { target_id, spez_id, value });
  };

  const objekt_id = await first('vrk_objekte', 'true');
  const collected = await first('vrk_objekte', `id <> ${objekt_id}`);
  const room = await first('vrk_raumbuch', `objekt_id = ${objekt_id} AND geschoss > 0`);
  const floor = await first('vrk_raumbuch', `objekt_id = ${collected} AND geschoss = 0`);

  await set('vrk_raumbuch', room, 'bezeichnung', 'changed room');
  await setField('raeume', room, 'field of a changed room');
  await addPhoto(db, files, 'raeume', room, { objekt_id, fname: 'room.jpg' });
  await insert(db, 'vrk_anlagen', { id: A, objekt_id, raum_id: room, name: 'new installation' });
  await setField('anlagen', A, 'field of a new installation');
  await addPhoto(db, files, 'anlagen', A, { objekt_id, fname: 'installation.jpg' });

  const building = { id: A, objekt_id, bezeichnung: 'building without rooms' };
  await insert(db, 'vrk_raumbuch_gebaeude', building);

  await insert(db, 'vrk_stoerung', { id: A, objekt_id, beschreibung: 'fault' });
  await insert(db, 'bilder_protokoll', { tp: 'stobilder', lokalid: A, fname: 'fault.jpg' });
  await insert(db, 'vrk_massnahmen', { id: A, beschreibung: 'measure' });
  await insert(db, 'vrk_audits', { id: A, objekt_id, name: 'service check' });
  await insert(db, 'vrk_audit_questions_dup_cat', { id: A, name: 'duplicated category' });

  await insert(db, 'lokal_notes', { kind: 'akt', record_id: 1, note: 'at an element' });

  await set('vrk_objekte', collected, 'name', 'changed object');
  await setField('objekte', collected, 'changed field of the object');
  await insert(db, 'vrk_raumbuch', {
    id: B,
    objekt_id: collected,
    geschoss: floor,
    bezeichnung: 'new room of the object',
  });
  await setField('raeume', B, 'new field of the object');
}

/** The pieces that are on the device, each as often as it is there. */
export async function unsentWork(db: DbService): Promise<string[]> {
  const found: string[] = [];
  for (const [text, [table, column]] of Object.entries(PIECES)) {
    const { rows } = await db.query({
      sql: `SELECT 1 FROM ${table} WHERE ${column} = ?`,
      parameters: [text],
    });
    found.push(...rows.map(() => text));
  }
  return found;
}
