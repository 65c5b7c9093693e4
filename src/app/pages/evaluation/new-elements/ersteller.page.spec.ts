import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { DbService } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { ErstellerPage } from './ersteller.page';

let db: DbService;
let fixture: ComponentFixture<ErstellerPage>;
let closed: unknown[];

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
  db = TestBed.inject(DbService);
  await insert(
    db,
    'vrk_categories',
    { id: 12, level: 2, name: 'Heizung' },
    { id: 110, level: 3, ref: 12, name: 'Kessel' },
  );
  await insert(
    db,
    'vrk_raumbuch',
    { id: 11, gebaeude: 7, bezeichnung: 'Dach' },
    { id: 12, gebaeude: 7, bezeichnung: 'Keller' },
    { id: 13, objekt_id: 2, bezeichnung: 'Außen' },
    { id: 14, objekt_id: 3, bezeichnung: 'Hof' },
  );
});

/** Opens the dialog for building 7 and enters a name and the category. */
async function fill(inputs: object): Promise<void> {
  fixture = TestBed.createComponent(ErstellerPage);
  const all = { gebid: 7, objekt_id: 3, katids: [12, 110], ...inputs };
  for (const [name, value] of Object.entries(all)) fixture.componentRef.setInput(name, value);
  await fixture.componentInstance.ngOnInit();
  fixture.detectChanges();
  const value = 'Neu';
  emit('ion-input', 'ionInput', { target: { value }, detail: { value } });
  emit('tarvo-select', 'do', 110);
  fixture.detectChanges();
}

function emit(selector: string, event: string, value?: unknown): void {
  fixture.debugElement.query(By.css(selector)).triggerEventHandler(event, value);
}

const save = () => emit('create-bar', 'create');

it.each([
  ['is in the tree', [{ id: 11 }], {}],
  ['is not', [{ id: 12 }], { id: 11, name: 'Dach', ref: 7, level: 2, itemtyp: '' }],
])(
  'hands back the floor of a new room only where the tree lacks it: %s',
  async (_, geschosse, floor) => {
    await fill({ typ: 'raum', geschosse });
    save();
    await vi.waitFor(() => expect(closed).toHaveLength(1));
    expect(closed[0]).toMatchObject({
      elementid: 1000000,
      geschossid: 11,
      neueElementObjekt: { id: 1000000, name: 'Neu', ref: 11, itemtyp: 'raum_id' },
    });
    const { geschossObjekt } = closed[0] as { geschossObjekt: object };
    expect(geschossObjekt).toEqual(Object.keys(floor).length ? expect.objectContaining(floor) : {});
  },
);

it('puts a room outside of all buildings on a floor of its own object', async () => {
  await fill({ typ: 'raum', gebid: 0 });
  save();
  await vi.waitFor(() => expect(closed).toHaveLength(1));
  expect(closed[0]).toMatchObject({ geschossid: 14 });
});

it('hands back a new installation with its category', async () => {
  await fill({ typ: 'anlage' });
  save();
  await vi.waitFor(() => expect(closed).toHaveLength(1));
  expect(closed[0]).toMatchObject({
    katid: 110,
    katname: 'Kessel',
    neueElementObjekt: { id: 1000000, ref: 0, app: 7 },
  });
});

it('says why nothing was saved and stays open; two taps then make one installation', async () => {
  const told = vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert').mockResolvedValue();
  await fill({ typ: 'anlage' });
  await db.query({
    sql: `CREATE TRIGGER stop BEFORE INSERT ON vrk_anlagen BEGIN SELECT raise(ABORT, 'full'); END`,
    parameters: [],
  });
  save();
  await vi.waitFor(() => expect(told).toHaveBeenCalled());
  expect(told.mock.calls[0][0]).toContain('full');
  expect(closed).toEqual([]);

  await db.query({ sql: 'DROP TRIGGER stop', parameters: [] });
  save();
  save();
  await vi.waitFor(() => expect(closed).toHaveLength(1));
  const { rows } = await db.query(qb.selectFrom('vrk_anlagen').select('name'));
  expect(rows).toEqual([{ name: 'Neu' }]);
});
