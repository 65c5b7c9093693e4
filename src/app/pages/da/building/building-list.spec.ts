import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import { DialogService } from '../../../components/dialog/dialog.service';
import { DbService } from '../../../services/db/db.service';
import { NewIds } from '../../../services/places/sync/new-ids.service';
import { DeviceData } from '../../home/account/sign-out/device-data.service';
import { BuildingList } from './building-list.service';

/** Object 1 has one building, object 2 has two. */
beforeEach(async () => {
  TestBed.configureTestingModule({
    providers: [provideDatabase(), provideIonicAngular(), provideTranslateService()],
  });
  await objects();
});

async function objects(): Promise<void> {
  const db = TestBed.inject(DbService);
  await insert(db, 'vrk_objekte', { id: 1, in_bearbeitung: 1 }, { id: 2, in_bearbeitung: 1 });
  await insert(
    db,
    'vrk_raumbuch_gebaeude',
    { id: 10, objekt_id: 1 },
    { id: 20, objekt_id: 2 },
    { id: 21, objekt_id: 2 },
  );
}

/** The list of a page that is opened anew. */
async function opened(): Promise<BuildingList<{ etagen: [] }>> {
  const list = TestBed.runInInjectionContext(() => new BuildingList<{ etagen: [] }>());
  await list.start({ root: '', read: async () => ({ etagen: [] }), categorized: () => [] });
  return list;
}

async function choose(objekt_id: number, geb_id?: number): Promise<void> {
  const list = await opened();
  await list.chooseObjekt(objekt_id);
  if (geb_id !== undefined) await list.chooseGebaeude(geb_id);
}

const sql = (text: string) => TestBed.inject(DbService).query({ sql: text, parameters: [] });

/** Without the building, before something happens and after it. */
async function again(between: () => Promise<unknown>): Promise<void> {
  await choose(1, 0);
  await between();
  await choose(1);
}

async function sentAndTaken(): Promise<void> {
  await sql('UPDATE vrk_objekte SET in_bearbeitung = 0');
  await opened();
  await sql('UPDATE vrk_objekte SET in_bearbeitung = 1');
}

async function otherAccount(): Promise<void> {
  await TestBed.inject(DeviceData).wipe();
  await objects();
}

it.each<[string, () => Promise<unknown>, [number, number]]>([
  ['the only building', () => choose(1), [1, 10]],
  [
    'the one that was the only one',
    async () => {
      await choose(1);
      await insert(TestBed.inject(DbService), 'vrk_raumbuch_gebaeude', { id: 11, objekt_id: 1 });
    },
    [1, 10],
  ],
  ['none of several', () => choose(2), [2, 0]],
  ['the one chosen last', () => choose(2, 21), [2, 21]],
  ['none, where that was chosen', () => choose(1, 0), [1, 0]],
  [
    'what is left when that is deleted',
    async () => {
      await choose(2, 21);
      await sql('DELETE FROM vrk_raumbuch_gebaeude WHERE id = 21');
    },
    [2, 20],
  ],
  ['a new choice after another object', () => again(() => choose(2)), [1, 10]],
  ['a new choice once the object was back on the server', () => again(sentAndTaken), [1, 10]],
  ['a new choice in another account', () => again(otherAccount), [1, 10]],
  [
    'the same building under the ids of the server',
    async () => {
      await choose(2, 21);
      const ids = TestBed.inject(NewIds);
      const how = { tosend: false };
      await ids.take({ kind: 'objekte', rows: [] }, [{ altID: 2, neuID: 5 }], how);
      await ids.take({ kind: 'gebaeude', rows: [] }, [{ altID: 21, neuID: 50 }], how);
    },
    [5, 50],
  ],
])('a page begins with %s', async (_, before, [objekt_id, geb_id]) => {
  await before();
  expect((await opened()).where()).toEqual({ objekt_id, geb_id });
});

it('where none of several buildings was chosen, something new asks for one', async () => {
  const dialog = vi.spyOn(TestBed.inject(DialogService), 'openDialog');
  await choose(2);
  const list = await opened();
  dialog.mockResolvedValueOnce(undefined);
  expect(await list.whereNew()).toBeUndefined();
  dialog.mockResolvedValueOnce({ elementid: 0, elementname: '' });
  for (let i = 0; i < 2; i++) expect(await list.whereNew()).toEqual({ objekt_id: 2, geb_id: 0 });
  expect(dialog).toHaveBeenCalledTimes(2);
});
