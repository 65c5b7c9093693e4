import { changedAnlagen, findAnlagen } from '../../src/app/pages/anlagen/anlagen-data';
import { AccountDownload } from '../../src/app/pages/home/account/download/account-download.service';
import { Store } from '../../src/app/platform/store';
import { type Db, DbService } from '../../src/app/services/db/db.service';
import { call, signInAt, startServices } from './services';

const injector = await startServices();
const db = injector.get(DbService);
const store = injector.get(Store);

/** Makes this address a device that holds the whole account, with 2,000 changed installations. */
export async function prepare(url: string): Promise<void> {
  await store.load();
  const token = await signInAt(url, injector);
  await store.set('usr', 'krause');
  const sql = (text: string, parameters: unknown[] = []) => db.query({ sql: text, parameters });
  await sql('INSERT INTO lokal_users (username, password, url) VALUES (?, ?, ?)', [
    'krause',
    token,
    url,
  ]);
  await injector.get(AccountDownload).run();
  await sql('UPDATE vrk_anlagen SET in_bearbeitung = 1 WHERE archiviert = 0 AND id % 10 = 0');
}

/** How long SQLite alone takes for what the page reads. */
export async function alone(objekt_id: number, geb_id: number): Promise<[number, number]> {
  let text = '';
  const reader = {
    query: async (query: { compile(): { sql: string; parameters: readonly unknown[] } }) => {
      const { sql, parameters } = query.compile();
      const values = [...parameters];
      text = sql.replaceAll('?', () => String(values.shift()));
      return { rows: [] };
    },
  } as unknown as Db;
  const timed = async () => {
    // The first time reads the file, as the app has done when it is measured.
    await call('readAlone', text);
    return call('readAlone', text);
  };
  await changedAnlagen(reader);
  const changed = await timed();
  await findAnlagen(reader, { objekt_id, geb_id, name: '', lvpos: '', tech_id: 0 });
  return [changed, await timed()];
}
