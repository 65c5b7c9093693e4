import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../../testing/database';
import { provideFiles } from '../../../../testing/files';
import { insertQuickCheck } from '../../../../testing/quick-check';
import { insert } from '../../../../testing/rows';
import { DialogService } from '../../../components/dialog/dialog.service';
import { DbService } from '../../../services/db/db.service';
import { floorNode, installationNode, roomNode } from '../../../services/evaluation/tree/tree-node';
import { CategorySteps } from '../../../services/evaluation/walk/category-steps';
import { ElementWalk } from '../../../services/evaluation/walk/element-walk';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { NewElements } from '../../evaluation/new-elements/new-elements';
import { assessmentCheck, loadZB } from '../zb-check';
import { ZbElements } from './zb-elements';

const TEXTS = { nobuilding: 'GENERAL.FM.nobuilding', nocategory: '' };
const assessed = (zb_typ: string) => ({ zb_id: 5, objekt_id: 3, zb_typ });

let db: DbService;
let walk: ElementWalk;

beforeEach(async () => {
  TestBed.configureTestingModule({
    providers: [
      CategorySteps,
      ElementWalk,
      NewElements,
      provideDatabase(),
      provideFiles(),
      provideIonicAngular(),
      provideTranslateService(),
      ZbElements,
    ],
  });
  db = TestBed.inject(DbService);
  walk = TestBed.inject(ElementWalk);
  await insertQuickCheck(db);
});

async function open(zb_typ: string, elemente: string): Promise<ZbElements> {
  await insert(db, 'vrk_zustandsbewertung', { ...assessed(zb_typ), elemente });
  await walk.open(assessmentCheck((await loadZB(db, 5))!, TEXTS, () => 30));
  return TestBed.inject(ZbElements);
}

const closesWith = (result: unknown) =>
  vi.spyOn(TestBed.inject(DialogService), 'openDialog').mockResolvedValue(result as undefined);

/** Each with what it lies in. */
const tree = () => {
  const nodes = walk.itemList();
  return nodes.map(({ name, ref, level }) => {
    const above = nodes.find((node) => node.level === level - 1 && node.id === ref);
    return above ? `${above.name}/${name}` : name;
  });
};
const elemente = async () =>
  (await db.query({ sql: 'SELECT elemente FROM vrk_zustandsbewertung', parameters: [] })).rows;

it.each([
  ['raum', '[]', [3, 1], '["3","1"]', ['Altbau/EG', 'Neubau/OG', 'EG/Raum 1', 'OG/Raum 3']],
  ['raum', '[1]', [2, 1], '["1","2"]', ['Altbau/EG', 'EG/Raum 1', 'EG/Raum 2']],
  ['anlage', '["1"]', [2], '["1","2"]', ['Altbau/Büro', 'Büro/Kessel', 'Büro/Pumpe']],
])('chosen: %s with %s and %s', async (typ, before, itemList, after, grown) => {
  const elements = await open(typ, before);
  const buildings = tree().filter((name) => !name.includes('/'));
  const dialog = closesWith({ itemList });
  await elements.getElement(assessed(typ));
  expect(dialog.mock.calls[0][1]).toMatchObject({
    typ,
    objekt_id: 3,
    aktuelle_ids: (JSON.parse(before) as unknown[]).map(Number),
  });
  expect(await elemente()).toEqual([{ elemente: after }]);
  expect(tree()).toEqual(expect.arrayContaining([...buildings, ...grown]));
  expect(walk.shown()!.evaluated.itemref).toBe(itemList[0]);
});

const room = roomNode({ id: 9, bezeichnung: 'Neu', geschoss: 11, tech_id: 30 });
const boiler = installationNode({ id: 9, name: 'Neu', tech_id: 30, geb_id: 1 });
const floor = floorNode({ id: 11, bezeichnung: 'EG', gebaeude: 1 });

it.each([
  ['on a floor that the tree lacks', 'raum', '[3]', room, floor, ['Altbau/EG', 'EG/Neu']],
  ['on a floor of the tree', 'raum', '[1]', room, {}, ['Altbau/EG', 'EG/Raum 1', 'EG/Neu']],
  ['of a new category', 'anlage', '[2]', boiler, {}, ['Altbau/Büro', 'Büro/Neu']],
  ['of a category of the tree', 'anlage', '[1]', boiler, {}, ['Altbau/Büro', 'Büro/Neu']],
])('made: %s', async (_, typ, before, neueElementObjekt, geschossObjekt, grown) => {
  const elements = await open(typ, before);
  const isRoom = typ === 'raum';
  const created = { elementid: 9, katid: 30, katname: 'Büro', geschossid: isRoom ? 11 : 0 };
  closesWith({ ...created, neueElementObjekt, geschossObjekt });
  // an upload has changed the ids meanwhile
  await db.query({ sql: `UPDATE vrk_zustandsbewertung SET elemente = '["77"]'`, parameters: [] });
  const altbau = walk.itemList().find(({ name }) => name === 'Altbau')!;
  await elements.createElement(assessed(typ), altbau);
  expect(await elemente()).toEqual([{ elemente: '["77","9"]' }]);
  expect(tree()).toEqual(expect.arrayContaining(grown));
  expect(new Set(tree()).size).toBe(tree().length);
  expect(walk.shown()!.node.name).toBe('Neu');
});

it('asks what joins from its first category on, and leaves who cancels where he is', async () => {
  const steps = TestBed.inject(CategorySteps);
  await insert(db, 'vrk_zustandsbewertung', { ...assessed('raum'), elemente: '[1]' });
  await steps.open(db, [1, 20, 30, 31], new Map());
  const katref = (_: unknown, header: { cat_last: string }) => steps.katref(header);
  await walk.open(assessmentCheck((await loadZB(db, 5))!, TEXTS, katref));
  const elements = TestBed.inject(ZbElements);
  await walk.fragenladen(walk.itemList().find(({ name }) => name === 'Raum 1')!);
  const asked = () => [walk.shown()!.node.name, steps.lists[3]()[steps.index(3)].name];

  await steps.changekat(3, 31);
  closesWith(undefined);
  await elements.getElement(assessed('raum'));
  expect(asked()).toEqual(['Raum 1', 'Besprechung']);
  closesWith({ itemList: [2] });
  await elements.getElement(assessed('raum'));
  expect(asked()).toEqual(['Raum 2', 'Büro']);
  await steps.changekat(3, 31);
  closesWith({ elementid: 9, neueElementObjekt: room, geschossObjekt: {} });
  await elements.createElement(assessed('raum'), walk.itemList()[0]);
  expect(asked()).toEqual(['Neu', 'Büro']);
});

it('tells it when the assessment is gone, and leaves the tree alone', async () => {
  const elements = await open('raum', '[1]');
  const told = vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert').mockResolvedValue();
  closesWith({ itemList: [2] });
  await db.query({ sql: 'DELETE FROM vrk_zustandsbewertung', parameters: [] });
  const before = tree();
  await elements.getElement(assessed('raum'));
  expect(told).toHaveBeenCalledWith(expect.stringContaining('REGISTER.norecord'));
  expect(tree()).toEqual(before);
});
