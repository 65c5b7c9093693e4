/*
 * Runs copyRecord on a room and on an installation with components, then reads the resulting rows
 * straight from the tables. The rows are filled in anew before each test, since copying changes
 * the database. The last cases let a trigger stop one of the inserts and expect that nothing of
 * the copy remains.
 */
import { testDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import type { DbService } from '../../../services/db/db.service';
import { copyRecord } from './copy-record';

/**
 * The first id that a copy gets here. The sources have ids below 10, so whatever stands at NEW or
 * above was copied.
 */
const NEW = 1000000;

let db: DbService;
beforeEach(async () => {
  db = testDatabase();
  const known = { online_id: 7, bilder: 2, barcode: 'A' };
  const plant = { printed: 1, raum_id: 4, tech_id: 3, hersteller: "O'Neill" };
  await insert(db, 'vrk_raumbuch', {
    id: 7,
    ...known,
    bezeichnung: 'WC',
    geschoss: 1,
    flaeche: 4.5,
  });
  await insert(db, 'vrk_anlagen', {
    id: 7,
    ...known,
    ...plant,
    name: 'Lüftung',
    aks: 'X',
    anzahl: 0,
  });
  // Component 9 belongs to another installation and must stay behind. The quantity 0 of component
  // 8 becomes 1 in its copy.
  await insert(
    db,
    'vrk_anlagen_teile',
    { id: 7, ...known, ...plant, anlage_id: 7, bezeichnung: 'Ventilator', anzahl: 2 },
    { id: 8, ...known, anlage_id: 7, bezeichnung: 'Filter', anzahl: 0 },
    { id: 9, ...known, anlage_id: 8, bezeichnung: 'Fremd' },
  );
  // Target 8 is a foreign record among rooms and installations, whose value must not come along;
  // among components it is the filter, whose value must.
  for (const table of ['raum', 'anlagen', 'bauteile'] as const)
    await insert(
      db,
      `vrk_spezifikation_value_${table}`,
      { target_id: 7, spez_id: 1, value: "4' Rohr" },
      { target_id: 8, spez_id: 1, value: 'G4' },
    );
});

const sql = async (text: string) => (await db.query({ sql: text, parameters: [] })).rows;
/**
 * The record itself has no index and gets 'neu', while component 0 gets '0neu'.
 */
const copy = (kind: 'raeume' | 'anlagen' | 'teile', more = {}) =>
  copyRecord(db, kind, 7, { suffix: 'Kopie', code: (i) => `${i ?? ''}neu`, ...more });
const values = (table: string) =>
  sql(`SELECT target_id, value FROM vrk_spezifikation_value_${table} WHERE target_id >= ${NEW}`);

it('copies a room with its field values, but not what is its own', async () => {
  expect(await copy('raeume')).toBe(NEW);
  const columns = 'bezeichnung, geschoss, flaeche, barcode, online_id, bilder';
  expect(await sql(`SELECT ${columns} FROM vrk_raumbuch WHERE id = ${NEW}`)).toEqual([
    {
      bezeichnung: 'WC (Kopie)',
      geschoss: 1,
      flaeche: 4.5,
      barcode: 'neu',
      online_id: 0,
      bilder: 0,
    },
  ]);
  expect(await values('raum')).toEqual([{ target_id: NEW, value: "4' Rohr" }]);
});

it('copies an installation as it stands in its form, with the components as they are', async () => {
  // The entered name and tech_id win over the stored ones, and the suffix goes after the entered
  // name.
  await copy('anlagen', { entered: { name: 'Abluft', tech_id: 5 } });
  const columns = 'tech_id, barcode, online_id, printed, raum_id, hersteller';
  const own = { online_id: 0, printed: 0, raum_id: 4, hersteller: "O'Neill" };
  expect(
    await sql(`SELECT name, aks, anzahl, ${columns} FROM vrk_anlagen WHERE id = ${NEW}`),
  ).toEqual([{ name: 'Abluft (Kopie)', aks: '', anzahl: 1, tech_id: 5, barcode: 'neu', ...own }]);
  const parts = `FROM vrk_anlagen_teile WHERE anlage_id = ${NEW} ORDER BY id`;
  // Components are read by name before they get ids, so the filter comes first with NEW and
  // '0neu', and the fan follows with NEW + 1 and '1neu', though their source ids run the other
  // way.
  expect(await sql(`SELECT bezeichnung, anzahl, ${columns} ${parts}`)).toMatchObject([
    { bezeichnung: 'Filter', anzahl: 1, barcode: '0neu' },
    { bezeichnung: 'Ventilator', anzahl: 2, barcode: '1neu', tech_id: 3, ...own },
  ]);
  expect(await values('anlagen')).toEqual([{ target_id: NEW, value: "4' Rohr" }]);
  expect(await values('bauteile')).toEqual([
    { target_id: NEW + 1, value: "4' Rohr" },
    { target_id: NEW, value: 'G4' },
  ]);
});

// The tables stand for three stages: the installation, its components and the components' field
// values. At the last one the installation, its own values and the component rows have already
// been inserted.
it.each(['anlagen', 'anlagen_teile', 'spezifikation_value_bauteile'])(
  'leaves nothing half copied when %s is full',
  async (table) => {
    // ABORT takes back only the statement that failed; undoing the earlier ones is up to the
    // transaction in copyRecord.
    await sql(`CREATE TRIGGER stop BEFORE INSERT ON vrk_${table}
      BEGIN SELECT raise(ABORT, 'full'); END`);
    await expect(copy('anlagen')).rejects.toThrow('full');
    const counts = ['vrk_anlagen', 'vrk_anlagen_teile', 'vrk_spezifikation_value_anlagen'].map(
      (each) => `(SELECT count(*) FROM ${each})`,
    );
    // Six rows are those from beforeEach: one installation, three components and two field values
    // of installations.
    expect(await sql(`SELECT ${counts.join(' + ')} AS rows`)).toEqual([{ rows: 6 }]);
  },
);
