import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';

import { testDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import { type DefectInfo, ParametersService } from '../../../services/state/parameters.service';
import { localDefects, mglCaller } from './mgl-list-data';

const start: DefectInfo = {
  mglid: 0,
  typ: 'Raum',
  mstname: 'Flur',
  selectedItem: 7,
  selectedObjekt_id: 1,
  mangeltyp: 'gw',
  mangeltech_id: 0,
  ref_id: 0,
  ref_typ: '',
};

let db: ReturnType<typeof testDatabase>;
beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideTranslateService()] });
  db = testDatabase();
  const inRoom = { objekt_id: 1, raum_id: 7, datum: '2027-02-01 08:00:00' };
  await insert(
    db,
    'vrk_mangel',
    { ...inRoom, bezeichnung: 'b' },
    { ...inRoom, bezeichnung: 'a', datum: '2027-02-01', qc_id: 5 },
    { objekt_id: 1, anlage_id: 7, bezeichnung: 'unit', datum: '2027-03-01 08:00:00', qc_id: 5 },
    { objekt_id: 1, teil_id: 7, bezeichnung: 'part', datum: '2027-04-01 08:00:00', qs_id: 5 },
    { objekt_id: 9, bezeichnung: 'some day', akt_id: 5 },
  );
});

async function listedDefects(given?: Partial<DefectInfo>): Promise<string[]> {
  const navParams = new ParametersService();
  if (given) navParams.setParams({ defects: { ...start, ...given } });
  await Promise.resolve();
  const caller = mglCaller(navParams);
  expect(caller?.start).toEqual(given && { ...start, ...given });
  // the next page that is opened is none of that page's
  expect(mglCaller(navParams)).toBeUndefined();
  const rows = await localDefects(db, TestBed.inject(TranslateService), caller?.where);
  return rows.map(({ title }) => title);
}

it('lists all defects by their deadlines, those without one first', async () => {
  expect(await listedDefects()).toEqual(['some day', 'a', 'b', 'unit', 'part']);
});

it.each<[string, Partial<DefectInfo>, string[]]>([
  ['a room', {}, ['a', 'b']],
  ['an installation', { typ: 'Anlage' }, ['unit']],
  ['a component', { typ: 'Teil' }, ['part']],
  ['a room in a quick check', { typ: 'raum', ref_typ: 'qc_id', ref_id: 5 }, ['a']],
  ['a service check', { typ: 'tech_id', ref_typ: 'qs_id', ref_id: 5 }, ['part']],
  ['an activity', { typ: 'equipment', ref_typ: 'akt_id', ref_id: 5 }, ['some day']],
  ['what has no column', { typ: '1=1 OR x', selectedItem: 8 }, []],
])('lists the defects of %s', async (_, given, titles) => {
  expect(await listedDefects(given)).toEqual(titles);
});
