import sqlite3InitModule from '@sqlite.org/sqlite-wasm';
import { createStatement, TABLE_NAMES, tablesOfReset } from './schema';

it('makes the tables', async () => {
  const sqlite3 = await sqlite3InitModule();
  const db = new sqlite3.oo1.DB(':memory:');
  for (const name of TABLE_NAMES) db.exec(createStatement(name));
  expect(
    db.selectValue(
      "select count(*) from sqlite_master where type='table' and name not like 'sqlite%'",
    ),
  ).toBe(76);
  expect([1, 2, 3].map((l) => tablesOfReset(l as 1).length)).toEqual([31, 74, 75]);
});
