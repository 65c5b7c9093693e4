import { engine, operations } from '../../src/app/platform/sqlite/operations';
import { type RecordInsert, rowsOf } from '../../src/app/platform/sqlite/records';
import { serve } from '../../src/app/platform/sqlite/serve';
import type { ManyRows } from '../../src/app/services/db/statements';

interface Lists {
  readonly id: number;
  readonly inserts: readonly RecordInsert[];
  readonly tables: readonly string[];
}

function timed(work: () => void): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}

/** The app's own worker, and in it SQLite with nothing around: the same file, one prepared statement. */
const operationsAndSqlite = {
  ...operations,
  writeAlone: ({ sql, rows }: ManyRows) =>
    timed(() => {
      engine.db.exec('BEGIN');
      const statement = engine.db.prepare(sql);
      for (const row of rows) statement.bind(row).stepReset();
      statement.finalize();
      engine.db.exec('COMMIT');
    }),
  /** The lists of a reply, taken apart beforehand, into empty tables. */
  insertAlone: ({ id, inserts, tables }: Lists) => {
    const lists = inserts.map((insert) => ({ sql: insert.sql, rows: rowsOf(id, insert) }));
    engine.db.exec(tables.map((table) => `DELETE FROM ${table};`).join(''));
    return timed(() => {
      engine.db.exec('BEGIN');
      for (const { sql, rows } of lists) {
        const statement = engine.db.prepare(sql);
        for (const row of rows) statement.bind(row).stepReset();
        statement.finalize();
      }
      engine.db.exec('COMMIT');
    });
  },
  readAlone: (sql: string) =>
    timed(() => {
      const statement = engine.db.prepare(sql);
      const rows: unknown[] = [];
      while (statement.step()) rows.push(statement.get([]));
      statement.finalize();
    }),
};

export type OperationsAndSqlite = typeof operationsAndSqlite;

serve(operationsAndSqlite);
