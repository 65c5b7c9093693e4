import type { DbService } from '../../src/app/services/db/db.service';
import type { BatchElement, Statement } from '../../src/app/services/db/statements';
import { parts } from '../../src/app/services/db/transaction';
import { db } from './account-page';
import { call } from './services';

/**
 * How long SQLite alone takes for what the work does with the database: its statements run twice, and
 * the second time counts, as the app has read the file when it is measured.
 */
export async function aloneForAll(work: (db: DbService) => Promise<unknown>): Promise<number> {
  const texts: string[] = [];
  const note = (sql: string, parameters: readonly unknown[]) => {
    const values = [...parameters];
    texts.push(sql.replaceAll('?', () => literal(values.shift())));
  };
  const recorder = {
    query: (query: { compile(): Statement }) => {
      const { sql, parameters } = query.compile();
      note(sql, parameters);
      return db.query(query as never);
    },
    querybatch: async (list: readonly BatchElement[]) => {
      for (const part of parts(list).cut)
        for (const { sql, rows } of part) for (const row of rows) note(sql, row);
    },
    transaction: async (run: (tx: unknown) => Promise<unknown>) => {
      texts.push('BEGIN');
      const result = await run(recorder);
      texts.push('COMMIT');
      return result;
    },
  };
  await work(recorder as unknown as DbService);
  let time = 0;
  for (const counts of [0, 1])
    for (const text of texts) time += counts * (await call('readAlone', text));
  return time;
}

function literal(value: unknown): string {
  return typeof value === 'number' ? String(value) : `'${String(value).replaceAll("'", "''")}'`;
}
