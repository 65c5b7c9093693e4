import { TestBed } from '@angular/core/testing';

import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { openMemory } from '../../platform/sqlite/memory';
import { DATABASE, DbService } from './db.service';
import { TABLE_NAMES, type TableName, TABLES } from './schema';
import { among, insertMany, qb } from './statements';

let db: DbService;
beforeEach(() => {
  db = testDatabase();
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
});

const entry = (key: string) => ({ sql: 'INSERT INTO vrk_config VALUES (?, 1)', parameters: [key] });
const note = (text: string) => qb.insertInto('vrk_protokoll').values({ text });
const sql = (text: string) => ({ sql: text, parameters: [] });

async function keys(): Promise<string> {
  const { rows } = await db.query(qb.selectFrom('vrk_config').select('key').orderBy('key'));
  return rows.map(({ key }) => key).join('');
}

async function tables(): Promise<TableName[]> {
  const { rows } = await db.query<{ name: string }>(
    sql("SELECT name FROM sqlite_master WHERE type = 'table'"),
  );
  const there = new Set(rows.map(({ name }) => name));
  return TABLE_NAMES.filter((name) => there.has(name));
}

it('runs calls in the order asked and nothing inside a transaction of another', async () => {
  const seen: string[] = [];
  const transaction = db.transaction(async (tx) => {
    await tx.query(entry('a'));
    await new Promise((resolve) => setTimeout(resolve, 20));
    await tx.querybatch([entry('b')]);
    return 'done';
  });
  const calls = [
    keys().then((found) => seen.push(found)),
    db.querybatch([entry('c'), entry('d')]),
    keys().then((found) => seen.push(found)),
  ];
  await Promise.all(calls);
  expect(seen).toEqual(['ab', 'abcd']);
  expect(await transaction).toBe('done');
});

it('lets reads run beside each other alone, also where the connection begins them late', async () => {
  const memory = await openMemory();
  let reading = 0;
  let most = 0;
  const query: typeof memory.query = async (statement) => {
    most = Math.max(most, ++reading);
    await new Promise((resolve) => setTimeout(resolve, 10 / reading));
    return memory.query(statement).finally(() => reading--);
  };
  TestBed.resetTestingModule();
  const late = async () => ({ connection: { ...memory, query }, lasting: true });
  TestBed.configureTestingModule({ providers: [{ provide: DATABASE, useValue: late }] });
  db = TestBed.inject(DbService);
  await db.createDB();

  const seen = await Promise.all([
    keys(),
    keys(),
    db.query(entry('a')).then(() => reading),
    keys(),
    db.query(sql('SELECT * FROM missing')).catch(() => 'failed'),
    db.query(entry('a')).catch(() => 'twice'),
    db.transaction((tx) => tx.query(entry('b'))).then(() => reading),
    keys(),
  ]);
  expect(seen).toEqual(['', '', 0, 'a', 'failed', 'twice', 0, 'ab']);
  expect(most).toBe(2);
});

it('keeps nothing of a transaction or batch in which something failed', async () => {
  await db.query(entry('x'));
  const double = 'UNIQUE constraint failed: vrk_config.key';
  await expect(db.querybatch([entry('a'), entry('x'), entry('b')])).rejects.toThrow(double);
  await expect(
    db.transaction(async (tx) => {
      await tx.query(entry('a'));
      throw new Error('enough');
    }),
  ).rejects.toThrow('enough');
  // Neither a failure that the work caught nor a call that it didn't wait for gets lost.
  await expect(
    db.transaction(async (tx) => {
      await tx.query(entry('x')).catch(() => undefined);
      await tx.query(entry('a')).catch(() => undefined);
    }),
  ).rejects.toThrow(double);
  await expect(
    db.transaction(async (tx) => {
      for (const key of ['a', 'x']) tx.query(entry(key)).catch(() => undefined);
    }),
  ).rejects.toThrow(double);
  expect(await keys()).toBe('x');
});

it('refuses calls to a transaction that has ended', async () => {
  const tx = await db.transaction(async (tx) => tx);
  await expect(tx.query(entry('a'))).rejects.toThrow('already ended');
  await expect(tx.querybatch([entry('a')])).rejects.toThrow('already ended');
  expect(await keys()).toBe('');
});

it.each([
  [0, true],
  [24999, undefined],
  [25000, true],
  [50001, undefined],
])('a batch of %i completes with %s', async (length, result) => {
  const rows = Array.from({ length }, (_, i) => ({ key: String(i), value: '' }));
  expect(await db.querybatch([insertMany('vrk_config', rows)])).toBe(result);
  expect(await db.querybatch(rows.map(({ key }) => entry(`e${key}`)))).toBe(result);
  const { rows: found } = await db.query(sql('SELECT count(*) n FROM vrk_config'));
  expect(found).toEqual([{ n: 2 * length }]);
});

it('keeps the parts of a long batch that were done before one failed', async () => {
  const rows = Array.from({ length: 30000 }, (_, i) => ({ key: String(i), value: '' }));
  await expect(
    db.querybatch([insertMany('vrk_config', rows), entry('7'), entry('never')]),
  ).rejects.toThrow('UNIQUE');
  const { rows: found } = await db.query(sql('SELECT count(*) n FROM vrk_config'));
  expect(found).toEqual([{ n: 25000 }]);
});

it('drops at each level what it should, and makes it again', async () => {
  const user = { username: 'u', password: '', url: '' };
  await db.querybatch([qb.insertInto('lokal_users').values(user), note('kept'), entry('a')]);
  await expect(db.createDB()).rejects.toThrow('vrk_zustandsbewertung already exists');

  await db.resetDB(false);
  const left = await tables();
  expect(left).toEqual(TABLE_NAMES.filter((name) => TABLES[name].level !== 1));
  expect(left).toEqual(expect.arrayContaining(['bilder_protokoll', 'vrk_lastids', 'vrk_mangel']));

  await db.resetDB(true);
  const kept = ['lokal_users', 'vrk_protokoll', 'lokal_unfinished', 'lokal_locks'];
  expect(await tables()).toEqual(kept);
  await db.createDB();
  expect(await tables()).toEqual(TABLE_NAMES);
  expect((await db.query(qb.selectFrom('lokal_users').select('username'))).rows).toHaveLength(1);

  await db.resetDBtotal();
  expect(await tables()).toEqual(['vrk_protokoll', 'lokal_locks']);
  expect((await db.query(qb.selectFrom('vrk_protokoll').select('text'))).rows).toHaveLength(1);
});

it('makes what a reset left missing, and keeps the rest', async () => {
  await db.query(note('kept'));
  await db.resetDB(false);
  await db.createMissing();
  await db.createMissing();
  expect(await tables()).toEqual(TABLE_NAMES);
  expect((await db.query(qb.selectFrom('vrk_protokoll').select('text'))).rows).toHaveLength(1);
});

it('adds the columns that an update has brought, and starts where SQLite refuses one', async () => {
  await insert(db, 'lokal_unfinished', { page: 'typed', hidden_at: 1 });
  for (const text of [
    'ALTER TABLE lokal_unfinished DROP COLUMN hidden_at',
    'DROP TABLE vrk_regis',
    'CREATE TABLE vrk_regis (bezeichnung)',
  ])
    await db.query(sql(text));
  expect(await db.createMissing()).toBe(false);
  const { rows } = await db.query(sql('SELECT page, hidden_at FROM lokal_unfinished'));
  expect(rows).toEqual([{ page: 'typed', hidden_at: 0 }]);
  expect((await db.query(sql('SELECT level FROM vrk_regis'))).rows).toEqual([]);
});

it('makes the indexes on a device that has its tables, and starts where they find no room', async () => {
  const plan = async () => {
    const text = "EXPLAIN QUERY PLAN SELECT id FROM vrk_anlagen WHERE barcode = '7'";
    return JSON.stringify((await db.query(sql(text))).rows);
  };
  await db.query(sql('CREATE TABLE vrk_anlagen_by_barcode (id)'));
  await db.createMissing();
  expect(await plan()).toContain('SCAN');
  await db.query(sql('DROP TABLE vrk_anlagen_by_barcode'));
  await db.createMissing();
  expect(await plan()).toContain('vrk_anlagen_by_barcode');
});

it('gives columns that a row leaves out their default', async () => {
  await db.querybatch([
    insertMany('vrk_anlagen', [
      { objekt_id: 1, name: 'a', anzahl: 3, hersteller: null },
      { objekt_id: 1, name: 'b', raum_id: 4 },
    ]),
  ]);
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_anlagen')
      .select(['anzahl', 'hersteller', 'raum_id'])
      .where('name', 'in', among(['a', 'b', "'"]))
      .orderBy('id'),
  );
  expect(rows).toEqual([
    { anzahl: 3, hersteller: null, raum_id: 0 },
    { anzahl: 0, hersteller: '', raum_id: 4 },
  ]);
});

it('waits while the database is open elsewhere, and says why it cannot be opened', async () => {
  let free!: () => void;
  const closed = new Promise<void>((resolve) => (free = resolve));
  const service = (open: unknown) => {
    TestBed.resetTestingModule();
    TestBed.configureTestingModule({ providers: [{ provide: DATABASE, useValue: open }] });
    return TestBed.inject(DbService);
  };
  const waiting = service(async (elsewhere: () => void) => {
    elsewhere();
    await closed;
    return { connection: await openMemory(), lasting: false };
  });
  expect(waiting.state()).toBe('elsewhere');
  const made = waiting.createMissing();
  free();
  await made;
  expect([waiting.state(), waiting.lasting()]).toEqual(['open', false]);

  const broken = service(() => Promise.reject(new Error('disk full')));
  await expect(broken.createMissing()).rejects.toThrow('disk full');
  expect([broken.state(), broken.error()]).toEqual(['failed', 'disk full']);
});
