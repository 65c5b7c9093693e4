import { testDatabase } from '../../../../testing/database';
import { insertQuickCheck, QC } from '../../../../testing/quick-check';
import { insert } from '../../../../testing/rows';
import { loadQC } from '../qc-check';
import { exchangeElement, holdsAnything, joinCheck } from './qc-elements-data';

it('gives the place of an element to another one, with nothing left of the old one but its defects', async () => {
  const db = testDatabase();
  await insertQuickCheck(db, { maxanzahl: 2, elemente: '[1,"3"]' });
  const check = (await loadQC(db, QC))!;
  for (const raum_id of [1, 3]) {
    const place = { quickcheck_id: QC, raum_id };
    await insert(db, 'vrk_raumbuch_quickcheck_detail', { ...place, quest_hide: '[]' });
    await insert(db, 'vrk_raumbuch_questions', { ...place, quest_id: 5, punkte: 1 });
    await insert(db, 'vrk_massnahmen', { aid: QC, mn_art: 'QuickCheck', raum_id });
    await insert(db, 'vrk_stoerung', { ref_id: QC, raum_id });
    await insert(db, 'vrk_mangel', { qc_id: QC, raum_id });
  }
  const element = (itemref: number) =>
    ({ typ: 'qc', check: QC, itemtyp: 'raum_id', itemref }) as const;
  expect(await holdsAnything(db, check, element(1))).toBe(true);
  expect(await holdsAnything(db, check, element(2))).toBe(false);

  await exchangeElement(db, check, element(1), 2);
  await joinCheck(db, check, 9);
  const rooms = async (table: string) => {
    const { rows } = await db.query<{ raum_id: number }>({
      sql: `SELECT raum_id FROM ${table}`,
      parameters: [],
    });
    return rows.map(({ raum_id }) => raum_id);
  };
  expect((await loadQC(db, QC))!.row.elemente).toBe('["3","2","9"]');
  for (const table of [
    'vrk_raumbuch_quickcheck_detail',
    'vrk_raumbuch_questions',
    'vrk_massnahmen',
    'vrk_stoerung',
  ])
    expect(await rooms(table)).toEqual([3]);
  expect(await rooms('vrk_mangel')).toEqual([1, 3]);
});
