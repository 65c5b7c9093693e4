import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { DbService } from '../../../services/db/db.service';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { ZbAuswahlhelperPage } from './zb-auswahlhelper.page';

let closed: unknown[];
let dialog: ZbAuswahlhelperPage;

beforeEach(async () => {
  closed = [];
  TestBed.configureTestingModule({
    providers: [
      provideDatabase(),
      provideIonicAngular(),
      provideTranslateService(),
      { provide: DialogRef, useValue: new DialogRef((result) => closed.push(result)) },
    ],
  });
  const db = TestBed.inject(DbService);
  const objekt_id = 3;
  await insert(
    db,
    'vrk_raumbuch_gebaeude',
    { id: 1, objekt_id, bezeichnung: 'Altbau' },
    { id: 2, objekt_id, bezeichnung: 'Neubau' },
  );
  await insert(
    db,
    'vrk_raumbuch',
    { id: 11, gebaeude: 1, bezeichnung: 'keller' },
    { id: 12, gebaeude: 1, bezeichnung: 'Dach' },
    { id: 1, geschoss: 11, bezeichnung: 'Lager 2' },
    { id: 2, geschoss: 11, bezeichnung: 'lager 1' },
    { id: 3, geschoss: 12, bezeichnung: 'Speicher' },
    { id: 4, geschoss: 12, bezeichnung: 'Flur' },
    { id: 5, geschoss: 12, bezeichnung: 'Abgerissen', archiviert: 1 },
  );
  await insert(
    db,
    'vrk_categories',
    { id: 30, pos: 1, name: 'Netze' },
    { id: 31, pos: 2, name: 'Kessel' },
  );
  await insert(
    db,
    'vrk_anlagen',
    { id: 1, objekt_id, geb_id: 0, tech_id: 30, name: 'Verteiler' },
    { id: 2, objekt_id, geb_id: 0, tech_id: 31, name: 'Kessel 1' },
    { id: 3, objekt_id, geb_id: 2, tech_id: 31, name: 'Kessel 2' },
    { id: 5, objekt_id, geb_id: 0, tech_id: 99, name: 'Ohne Kategorie' },
  );
});

async function open(typ: string, aktuelle_ids: number[], gebid = 0): Promise<void> {
  const fixture = TestBed.createComponent(ZbAuswahlhelperPage);
  dialog = fixture.componentInstance;
  for (const [name, value] of Object.entries({ typ, aktuelle_ids, gebid, objekt_id: 3 }))
    fixture.componentRef.setInput(name, value);
  await dialog.ngOnInit();
}

const rows = () => dialog['rows']().map(({ text, header }) => (header ? `${text}:` : text));

it('offers the rooms of one building, and gives the chosen ones as they were listed', async () => {
  await open('raum', [4]);
  expect([rows(), dialog['nothing']()]).toEqual([[], 'GENERAL.FM.plaseselectbuilding']);
  await dialog['changeGeb'](1);
  expect(rows()).toEqual(['Dach:', 'Speicher', 'keller:', 'lager 1', 'Lager 2']);
  dialog['searchTerm'].set('LAGER');
  expect(rows()).toEqual(['keller:', 'lager 1', 'Lager 2']);
  for (const id of [1, 3, 2, 3]) dialog['toggle'](id);
  dialog['closeModal']();
  // only what the search shows
  dialog['toggle'](1);
  dialog['checkall'](true);
  expect(dialog['checkalle']()).toBe(true);
  dialog['closeModal']();
  dialog['searchTerm'].set('');
  expect(dialog['checkalle']()).toBe(false);
  expect(closed).toEqual([{ itemList: [2, 1] }, { itemList: [2, 1] }]);
});

it('begins in the building where the user is, or in the only one', async () => {
  await open('raum', [1, 2, 4], 1);
  expect(rows()).toEqual(['Dach:', 'Speicher', 'keller:']);
  await open('anlage', [], 2);
  expect(rows()).toEqual(['Kessel:', 'Kessel 2']);
  const sql = 'DELETE FROM vrk_raumbuch_gebaeude WHERE id = 2';
  await TestBed.inject(DbService).query({ sql, parameters: [] });
  await open('raum', [1, 2, 4], 2);
  expect(rows()).toEqual(['Dach:', 'Speicher', 'keller:']);
});

it('begins with installations in no building, and asks before another building drops what was chosen', async () => {
  await open('anlage', []);
  expect(rows()).toEqual(['Kessel:', 'Kessel 1', 'Netze:', 'Verteiler']);
  const asked = vi.spyOn(TestBed.inject(OverlaysService), 'confirm').mockResolvedValueOnce(false);
  dialog['checkall'](true);
  await dialog['changeGeb'](2);
  expect([dialog['geb_id'](), dialog['selected']().size]).toEqual([0, 2]);
  asked.mockResolvedValueOnce(true);
  await dialog['changeGeb'](2);
  expect([rows(), dialog['selected']().size]).toEqual([['Kessel:', 'Kessel 2'], 0]);
  await dialog['changeGeb'](1);
  expect([rows(), dialog['nothing']()]).toEqual([[], 'ZB.nothingleft']);
});

it('asks for the building also where all installations lie in one', async () => {
  const sql = 'UPDATE vrk_anlagen SET geb_id = 2 WHERE geb_id = 0';
  await TestBed.inject(DbService).query({ sql, parameters: [] });
  await open('anlage', []);
  expect(dialog['nothing']()).toBe('GENERAL.FM.plaseselectbuilding');
  await dialog['changeGeb'](2);
  expect(rows()).toEqual(['Kessel:', 'Kessel 1', 'Kessel 2', 'Netze:', 'Verteiler']);
});
