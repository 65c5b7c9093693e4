import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { DbService } from '../../../services/db/db.service';
import { PLACES } from '../../../services/elements/kinds';
import { ObjectCache } from '../../../services/places/objects';
import { AuswahlhelpermnModal } from './auswahlhelpermn.modal';

let fixture: ComponentFixture<AuswahlhelpermnModal>;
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
  const db = TestBed.inject(DbService);
  await insert(db, 'vrk_objekte', { id: 1, kurzname: 'Schule' }, { id: 2, kurzname: 'Rathaus' });
  await TestBed.inject(ObjectCache).getObjekteArray();
  await insert(
    db,
    'vrk_raumbuch_gebaeude',
    { id: 10, objekt_id: 1, bezeichnung: 'Altbau' },
    { id: 11, objekt_id: 1, bezeichnung: 'Neubau' },
  );
  await insert(
    db,
    'vrk_raumbuch',
    { id: 20, objekt_id: 1, gebaeude: 10, bezeichnung: 'Keller' },
    { id: 30, objekt_id: 1, geschoss: 20, bezeichnung: 'Lager', archiviert: 1 },
  );
  const category = (id: number, ref: number, level: number) => ({ id, ref, level, name: `K${id}` });
  await insert(
    db,
    'vrk_categories',
    ...[1, 2].map((id) => category(id, 0, 1)),
    ...[11, 12, 21].map((id) => category(id, Math.floor(id / 10), 2)),
    ...[111, 121].map((id) => category(id, Math.floor(id / 10), 3)),
  );
  // its category was deleted
  await insert(db, 'vrk_anlagen', { id: 40, objekt_id: 1, geb_id: 10, tech_id: 99, name: 'Uhr' });
  fixture = TestBed.createComponent(AuswahlhelpermnModal);
  await fixture.whenStable();
});

const all = (selector: string) => fixture.debugElement.queryAll(By.css(selector));

async function kind(typ: string): Promise<void> {
  const value = Object.values(PLACES).find(({ mst }) => mst === typ);
  all('ion-radio-group')[0].triggerEventHandler('ionChange', {
    target: { value },
    detail: { value },
  });
  await fixture.whenStable();
}

/** Each step is a field below the one before. */
async function choose(step: number, id: number): Promise<void> {
  all('choice-field, place-select')[step].triggerEventHandler('chosen', id);
  await fixture.whenStable();
}

/** What the steps show, and whether there is more to choose. */
const steps = () => all('field-button span').map(({ nativeElement }) => nativeElement.textContent);
const waits = () => all('ion-button').at(-1)!.componentInstance.disabled;

it.each([
  ['Objekt', [1, 1, 11, 111], 111],
  ['Raum', [1, 10, 30], 0],
  ['Anlage', [1, 40], 0],
])('%s: closes with what the form starts with', async (typ, choices, catid) => {
  await kind(typ);
  for (const [step, id] of choices.entries()) {
    expect(waits()).toBe(true);
    await choose(step, id);
  }
  expect(waits()).toBe(false);
  all('ion-button').at(-1)!.triggerEventHandler('click');
  const measure = { mid: 0, reftyp: 'Standart', refid: 0, komp: 0, questid: 0 };
  const on = { typ, selectedObjekt_id: 1, selectedItem: choices.at(-1), catid };
  expect(closed).toEqual([{ ...measure, ...on }]);
});

const NONE = 'GENERAL.GENERAL.noselection';

it.each<[string, () => Promise<void>, string[]]>([
  ['category 2', () => choose(2, 12), ['Schule', 'K1', 'K12', NONE]],
  ['category 1', () => choose(1, 2), ['Schule', 'K2', NONE]],
  ['object', () => choose(0, 2), ['Rathaus', NONE]],
  ['kind', () => kind('Raum'), ['Schule', NONE]],
])('another %s clears what lies below it', async (_, change, left) => {
  await kind('Objekt');
  for (const [step, id] of [1, 1, 11, 111].entries()) await choose(step, id);
  expect(steps()).toEqual(['Schule', 'K1', 'K11', 'K111']);
  await change();
  expect([steps(), waits()]).toEqual([left, true]);
});

it('a room goes with its building', async () => {
  await kind('Raum');
  for (const [step, id] of [1, 10, 30].entries()) await choose(step, id);
  await choose(1, 11);
  expect([steps(), waits()]).toEqual([['Schule', 'Neubau', 'GENERAL.FM.noroom'], true]);
});
