import { changedAnlagen, findAnlagen } from '../../src/app/pages/anlagen/anlagen-data';
import { aloneFor, db, holdAccount } from './account-page';

/** Makes this address a device that holds the whole account, with 2,000 changed installations. */
export async function prepare(url: string): Promise<void> {
  await holdAccount(url);
  const sql = 'UPDATE vrk_anlagen SET in_bearbeitung = 1 WHERE archiviert = 0 AND id % 10 = 0';
  await db.query({ sql, parameters: [] });
}

/** How long SQLite alone takes for what the page reads. */
export async function alone(objekt_id: number, geb_id: number): Promise<[number, number]> {
  const search = { objekt_id, geb_id, name: '', lvpos: '', tech_id: 0 };
  return [await aloneFor(changedAnlagen), await aloneFor((reader) => findAnlagen(reader, search))];
}
