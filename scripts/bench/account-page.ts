import { AccountDownload } from '../../src/app/pages/home/account/download/account-download.service';
import { Store } from '../../src/app/platform/store';
import { type Db, DbService } from '../../src/app/services/db/db.service';
import { statementOf } from '../../src/app/services/db/transaction';
import { call, signInAt, startServices } from './services';

const injector = await startServices();
export const db = injector.get(DbService);
export const store = injector.get(Store);

/** Makes this address a device that holds the whole account. */
export async function holdAccount(url: string): Promise<void> {
  await store.load();
  const token = await signInAt(url, injector);
  await store.set('usr', 'krause');
  await db.query({
    sql: 'INSERT INTO lokal_users (username, password, url) VALUES (?, ?, ?)',
    parameters: ['krause', token, url],
  });
  await injector.get(AccountDownload).run();
}

/** How long SQLite alone takes for what is read here, by statements whose only values are numbers. */
export async function aloneFor(read: (db: Db) => Promise<unknown>): Promise<number> {
  const texts: string[] = [];
  const reader = {
    query: async (query: Parameters<typeof statementOf>[0]) => {
      const { sql, parameters } = statementOf(query);
      const values = [...parameters];
      texts.push(sql.replaceAll('?', () => String(values.shift())));
      return { rows: [] };
    },
  } as unknown as Db;
  await read(reader);
  let time = 0;
  for (const text of texts) {
    // The first time reads the file, as the app has done when it is measured.
    await call('readAlone', text);
    time += await call('readAlone', text);
  }
  return time;
}
