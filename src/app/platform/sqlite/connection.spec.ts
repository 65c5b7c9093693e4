import type { CapacitorSQLitePlugin } from '@capacitor-community/sqlite';
import sqlite3InitModule, { type BindableValue } from '@sqlite.org/sqlite-wasm';

import type { Connection } from './connection';
import { openMemory } from './memory';
import { connect } from './phone';
import { readRecords, rowsOf } from './records';
import type { RecordOperations } from './records.worker';
import type { WorkerCall } from './serve';
import type { SqlValue } from './statement';

/** Stands in for the phone's SQLite plugin, with the habits of both systems. */
async function plugin(ios: boolean): Promise<CapacitorSQLitePlugin> {
  const { oo1, capi } = await sqlite3InitModule();
  const db = new oo1.DB(':memory:');
  const bind = (values: unknown[] = []) => {
    if (!ios) return values as BindableValue[];
    return values.map((value) => (typeof value === 'number' ? `${value}.0` : value)) as string[];
  };
  const run = ({ statement = '', values }: { statement?: string; values?: unknown[] }) => {
    if (/^delete/i.test(statement)) throw new Error('Looks through every table');
    db.exec({ sql: statement, bind: values?.length ? bind(values) : undefined });
  };
  const changes = () => ({
    changes: { changes: db.changes(), lastId: Number(capi.sqlite3_last_insert_rowid(db)) },
  });
  return {
    query: async ({ statement, values }: { statement: string; values: unknown[] }) => {
      if (values.includes(null)) throw new Error('the bind value at index 1 is null');
      const rows = db.exec({
        sql: statement,
        bind: values.length ? bind(values) : undefined,
        rowMode: 'object',
        returnValue: 'resultRows',
      });
      return { values: ios && rows.length ? [{ ios_columns: [] }, ...rows] : rows };
    },
    run: async (call: { statement: string; values: unknown[] }) => {
      run(call);
      return changes();
    },
    executeSet: async ({ set }: { set: { statement: string; values: unknown[] }[] }) => {
      set.forEach(run);
      return changes();
    },
    beginTransaction: async () => void db.exec('BEGIN'),
    commitTransaction: async () => void db.exec('COMMIT'),
    rollbackTransaction: async () => void db.exec('ROLLBACK'),
  } as unknown as CapacitorSQLitePlugin;
}

/** What phones ask of a worker runs here beside the test. */
const records = (async (kind: keyof RecordOperations, argument: never) => {
  if (kind === 'readRecords') return readRecords(argument);
  const { id, insert, start, end } = argument as Parameters<RecordOperations['rows']>[0];
  return JSON.stringify(rowsOf(id, insert, start, end));
}) as WorkerCall<RecordOperations>;

const PLACES: Record<string, () => Promise<Connection>> = {
  'the browser': openMemory,
  Android: async () => connect(await plugin(false), false, records),
  iOS: async () => connect(await plugin(true), true, records),
};

describe.each(Object.entries(PLACES))('on %s', (_, open) => {
  let connection: Connection;
  beforeEach(async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => undefined);
    connection = await open();
    const sql =
      'CREATE TABLE t (id INTEGER PRIMARY KEY, text TEXT, "create" INTEGER, free DEFAULT 7)';
    await connection.query({ sql, parameters: [] });
  });

  it('gives back every value as what it was stored', async () => {
    const values: SqlValue[][] = [
      ['5', 5, 5],
      ["O'Neil \u{1F527} ?", -3, '5'],
      ['', 1798772246123, 0.1],
      ['"?"', null, -1.5e300],
      [null, 0, '0.00'],
      ['x'.repeat(100_000), 2 ** 40, ''],
    ];
    const sql = 'INSERT INTO t (text, "create", free) VALUES (?, ?, ?)';
    await connection.begin();
    await connection.run([{ sql, rows: [...values, [5, 5, 5]] }]);
    await connection.commit();
    const { rows } = await connection.query({
      sql: 'SELECT text, "create", free FROM t WHERE free IS NOT ? AND id + 0 <= ? ORDER BY id',
      parameters: [null, 7],
    });
    expect(rows.map((row) => Object.values(row as object))).toEqual([...values, ['5', 5, 5]]);
  });

  it('takes values by their numbers too', async () => {
    const sql = `SELECT ?2 || ?2 || '?1' AS text, ?1 + ?1 AS sum, ?3 AS none, ? AS next`;
    const { rows } = await connection.query({ sql, parameters: [4, 'a', null, 'b'] });
    expect(rows).toEqual([{ text: 'aa?1', sum: 8, none: null, next: 'b' }]);
  });

  it('refuses a list among the values, which could run as SQL', async () => {
    const list = ['1), (2'] as unknown as SqlValue;
    const sql = 'INSERT INTO t (id) VALUES (?)';
    const refusal = 'Value 1 is neither a text nor a number';
    await expect(connection.query({ sql, parameters: [list] })).rejects.toThrow(refusal);
    await connection.begin();
    await expect(connection.run([{ sql, rows: [[list]] }])).rejects.toThrow(refusal);
  });

  it('tells the new key and the number of changed rows', async () => {
    const insert = { sql: 'INSERT INTO t (text) VALUES (?)', parameters: ['a'] };
    await connection.query(insert);
    expect(await connection.query(insert)).toMatchObject({ insertId: 2, changes: 1, rows: [] });
    expect(
      await connection.query({ sql: 'DELETE FROM t WHERE text = ?', parameters: ['a'] }),
    ).toMatchObject({ insertId: 0, changes: 2 });
    expect(await connection.query({ sql: 'SELECT * FROM t', parameters: [] })).toMatchObject({
      rows: [],
    });
  });

  it('stores thousands of rows in a transaction, or none', async () => {
    const rows = Array.from({ length: 5001 }, (_, i) => [i + 1, `${i}`]);
    const count = async () =>
      (await connection.query({ sql: 'SELECT count(*) n, max(text + 0) m FROM t', parameters: [] }))
        .rows;
    const insert = { sql: 'INSERT INTO t (id, text) VALUES (?, ?)', rows };
    await connection.begin();
    await connection.run([insert]);
    await expect(connection.run([insert])).rejects.toThrow('UNIQUE constraint failed: t.id');
    await connection.rollback();
    expect(await count()).toEqual([{ n: 0, m: null }]);
    await connection.begin();
    await connection.run([insert]);
    await connection.commit();
    expect(await count()).toEqual([{ n: 5001, m: 5000 }]);
  });

  it('inserts the records of a text that it has read', async () => {
    const count = 4500;
    const list = Array.from({ length: count }, (_, i) => ({ id: i + 1, name: `'${i}` }));
    const found = await connection.readRecords(new Blob([JSON.stringify({ list, user: 7 })]));
    expect(found.rest).toEqual({ user: 7 });
    const values = [{ from: ['id'] }, { from: ['name'] }];
    const sql = 'INSERT INTO t (id, text) VALUES (?, ?)';
    await connection.begin();
    await connection.insertRecords(found, { list: 'list', sql, values });
    await connection.commit();
    const last = { sql: 'SELECT id, text FROM t WHERE id >= ?', parameters: [count] };
    expect((await connection.query(last)).rows).toEqual([{ id: count, text: "'4499" }]);
  });
});
