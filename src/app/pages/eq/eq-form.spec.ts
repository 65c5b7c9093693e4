import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { A } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { DialogRef } from '../../components/dialog/dialog-ref';
import { DbService } from '../../services/db/db.service';
import { RfidService } from '../../services/rfid/rfid.service';
import { ToolsService } from '../../services/state/tools.service';
import { movedTo } from '../../services/places/place';
import type { ShownEquipment } from './eq-data';
import { EqEditPage } from './eq-form.page';

let db: DbService;
let dialog: DialogRef<ShownEquipment>;
let fixture: ComponentFixture<EqEditPage>;

beforeEach(async () => {
  dialog = new DialogRef(() => undefined);
  TestBed.configureTestingModule({
    providers: [
      provideIonicAngular(),
      provideDatabase(),
      provideTranslateService({ lang: 'de' }),
      { provide: DialogRef, useValue: dialog },
    ],
  });
  db = TestBed.inject(DbService);
  TestBed.inject(ToolsService).userId.set(4);
  await insert(db, 'vrk_objekte', { id: 1, kurzname: 'HQ' });
  await insert(db, 'vrk_raumbuch_gebaeude', { id: 2, objekt_id: 1, bezeichnung: 'B1' });
  await insert(
    db,
    'vrk_raumbuch',
    { id: 3, gebaeude: 2, bezeichnung: 'EG' },
    { id: 5, geschoss: 3, bezeichnung: 'R101' },
  );
});

async function open(inputs: Record<string, unknown> = {}): Promise<EqEditPage> {
  fixture = TestBed.createComponent(EqEditPage);
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  fixture.autoDetectChanges();
  const form = fixture.componentInstance;
  await vi.waitFor(() => expect(form['record']()).toBeTruthy());
  await fixture.whenStable();
  return form;
}

const stored = async () =>
  (await db.query({ sql: 'SELECT * FROM vrk_equipment', parameters: [] })).rows;

it('stores a new item with its tag and its path, and hands it back', async () => {
  const form = await open({ rfid: 'E200' });
  form['patch']({ bezeichnung: "Beamer 'neu'", anzahl: '3' });
  form['patch'](movedTo({ objekt_id: 1, geb_id: 2, etage_id: 3, raum_id: 5 }));
  await fixture.whenStable();
  // an inventory asks where it is, saved or not
  expect(dialog.result).toMatchObject({ id: 0, rfid: 'E200', geschoss: 3, raum_id: 5 });
  expect(dialog.unsaved()).toBe(true);

  await form['save']();
  await fixture.whenStable();
  const path = "HQ->B1->R101->Beamer 'neu'";
  expect(await stored()).toMatchObject([
    { id: A, anzahl: 3, rfid: 'E200', zustaendiger: 4, erstellt_von: 4, bezeichnung2: path },
  ]);
  expect(await stored()).toMatchObject([{ online: 1, in_bearbeitung: 1, objektlos: 0 }]);
  expect(dialog.result).toMatchObject({ id: A, bezeichnung2: path });
  expect(dialog.unsaved()).toBe(false);
});

it('shows the tag only where there is a reader, or a free one', async () => {
  await open({ rfid: 'E200', aus_inventur: true });
  expect(fixture.nativeElement.textContent).not.toContain('E200');
  TestBed.inject(RfidService).updatefreeRFIDS(['E300']);
  await fixture.whenStable();
  expect(fixture.nativeElement.textContent).toContain('E200');
});

it('opens one of two with the same code, and keeps what it does not show', async () => {
  const item = { barcode: '17', erstellt_von: 9, online: 0, zeitstempel: '2026-01-01 10:00:00' };
  await insert(
    db,
    'vrk_equipment',
    { ...item, id: 7, online_id: 7, objekt_id: 1, bildernamen: 'a.jpg', bilder: 1 },
    { ...item, id: 8, online_id: 8 },
  );
  const form = await open({ id: 7 });
  form['patch']({ bezeichnung: 'Leiter', anzahl: '-3' });
  form['patch'](movedTo({ objekt_id: 0, geb_id: 0, etage_id: 0, raum_id: 0 }));
  await form['save']();
  expect(await stored()).toMatchObject([
    {
      ...item,
      online_id: 7,
      bilder: 1,
      bildernamen: 'a.jpg',
      bezeichnung2: 'Leiter',
      objektlos: 1,
      bearbeitet_von: 4,
      in_bearbeitung: 1,
      anzahl: 0,
    },
    { id: 8, in_bearbeitung: 0 },
  ]);
});
