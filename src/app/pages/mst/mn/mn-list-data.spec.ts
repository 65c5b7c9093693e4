import type { TranslateService } from '@ngx-translate/core';

import { testDatabase } from '../../../../testing/database';
import { A, B } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import type { DbService } from '../../../services/db/db.service';
import { type MeasureInfo, ParametersService } from '../../../services/state/parameters.service';
import { mnCaller } from './mn-caller';
import { localMeasures, measuresOf } from './mn-list-data';

const translate = { instant: (key: string) => key } as unknown as TranslateService;

let db: DbService;
beforeEach(async () => {
  db = testDatabase();
  // the first evaluation of each kind has the same number
  await insert(db, 'vrk_audits', { id: A, name: 'Audit' });
  await insert(db, 'vrk_raumbuch_quickcheck', { id: A, bezeichnung: 'Rundgang' });
  await insert(db, 'vrk_zustandsbewertung', { zb_id: A, zb_bezeichnung: 'Zustand' });
  const of = { aid: A, stufe: 3 };
  await insert(
    db,
    'vrk_massnahmen',
    { id: 1, ...of, mn_art: 'ServiceCheck', beschreibung: 'cherry' },
    { id: 2, ...of, mn_art: 'ServiceCheck', beschreibung: 'Banana', stufe_dup: A },
    { id: 3, ...of, mn_art: 'Reinigung', bewertung_id: A, raum_id: 5 },
    { id: 4, ...of, mn_art: 'Anlagen', bewertung_id: A, anlage_id: 5 },
    { id: 5, ...of, mn_art: 'Anlagen', bewertung_id: A, teil_id: 5 },
    { id: 6, ...of, mn_art: 'QuickCheck', raum_id: 5 },
    { id: 7, ...of, mn_art: 'QuickCheck', raum_id: 6 },
    { id: 8, ...of, mn_art: 'zb', raum_id: 5 },
    { id: 9, ...of, mn_art: 'zb', raum_id: 5, stufe: 4 },
    { id: 10, mn_art: 'Standart', objekt_id: 2, raum_id: 5, ultimatum: '2024-03-05', erledigt: 45 },
    { id: 11, ...of, aid: B, mn_art: 'QuickCheck' },
    { id: 12, ...of, mn_art: 'QuickCheck', raum_id: 5, stufe: 4 },
  );
});

it.each<[Pick<MeasureInfo, 'reftyp' | 'typ' | 'komp'>, number[]]>([
  [{ reftyp: 'ServiceCheck', typ: '', komp: -1 }, [1]],
  [{ reftyp: 'ServiceCheck', typ: '', komp: A }, [2]],
  [{ reftyp: 'Reinigung', typ: 'Raum', komp: A }, [3]],
  [{ reftyp: 'Anlagen', typ: 'Anlage', komp: A }, [4]],
  [{ reftyp: 'Anlagen', typ: 'Bauteil', komp: A }, [5]],
  [{ reftyp: 'QuickCheck', typ: 'Raum', komp: A }, [6, 12]],
  [{ reftyp: 'zb', typ: 'Raum', komp: A }, [8]],
])('shows the measures of %o alone', async (of, ids) => {
  const navParams = new ParametersService();
  const started = { mid: 0, refid: A, catid: 3, selectedObjekt_id: 1, selectedItem: 5, questid: 0 };
  navParams.setParams({ measures: { ...started, ...of } });
  await Promise.resolve();
  const caller = mnCaller(navParams)!;
  expect((await measuresOf(db, caller.where)).map(({ id }) => id)).toEqual(ids);
  // the next visit is from the menu
  expect(mnCaller(navParams)).toBeUndefined();
});

it('lists what the user has below headings, standard measures first', async () => {
  await insert(db, 'vrk_objekte', { id: 2, kurzname: 'Schule' });
  await insert(db, 'vrk_raumbuch_gebaeude', { id: 2, bezeichnung: 'Altbau' });
  await insert(db, 'vrk_raumbuch', { id: 5, bezeichnung: 'Flur', gebaeude: 2 });
  const module = ['servicecheck', 'quickcheck'];
  const rows = await localMeasures(db, translate, { standard: true, module });
  expect(rows.map(({ id, fixed }) => (id > 0 ? [id, !fixed] : 'heading'))).toEqual([
    ...['heading', [10, true]],
    ...['heading', [2, false], [1, false]],
    ...['heading', [3, false], [4, false], [5, false]],
    // the last one's check has left the device
    ...['heading', [6, false], [7, false], [12, false]],
  ]);
  expect(rows[1]).toMatchObject({
    lines: [{ text: '45%' }, { text: '05.03.2024' }, { text: 'Schule, Altbau, Flur' }],
  });
  // it can only go up or be deleted here
  const off = { standard: false, module: [] };
  expect((await localMeasures(db, translate, off)).map(({ id }) => id)).toEqual([-1, 10]);
  // the room is newer than the account here
  await db.query({ sql: 'DELETE FROM vrk_raumbuch', parameters: [] });
  const [, { lines }] = await localMeasures(db, translate, off);
  expect(lines.at(-1)!.text).toBe('Schule');
  await db.query({ sql: 'DELETE FROM vrk_massnahmen WHERE id = 10', parameters: [] });
  expect(await localMeasures(db, translate, off)).toEqual([]);
});
