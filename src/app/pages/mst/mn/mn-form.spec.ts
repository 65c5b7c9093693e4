import { TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';

import de from '../../../../assets/i18n/de.json';
import { provideDatabase } from '../../../../testing/database';
import { A } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { DialogService } from '../../../components/dialog/dialog.service';
import { DbService } from '../../../services/db/db.service';
import { OverlaysService } from '../../../services/screen/overlays.service';
import type { MeasureInfo } from '../../../services/state/parameters.service';
import { ToolsService } from '../../../services/state/tools.service';
import { MnEditPage } from './mn-form.page';

let db: DbService;
/** The inputs of the dialogs that the form has opened. */
let opened: unknown[];

beforeEach(async () => {
  TestBed.configureTestingModule({
    providers: [
      provideDatabase(),
      provideIonicAngular(),
      provideTranslateService({ lang: 'de' }),
      { provide: DialogRef, useValue: new DialogRef(() => undefined) },
    ],
  });
  TestBed.inject(TranslateService).setTranslation('de', de);
  opened = [];
  const dialogs = vi.spyOn(TestBed.inject(DialogService), 'openDialog');
  dialogs.mockImplementation(async (_, inputs) => void opened.push(inputs));
  TestBed.inject(ToolsService).users.set([{ id: 3, name: 'Albrecht, Jonas' }]);
  db = TestBed.inject(DbService);
  await insert(db, 'vrk_objekte', { id: 4, kurzname: 'Schule' });
  await insert(db, 'vrk_categories', { id: 50, name: 'Böden' });
  await insert(db, 'vrk_raumbuch_gebaeude', { id: 12, bezeichnung: 'Altbau' });
  await insert(db, 'vrk_raumbuch', { id: 12, bezeichnung: 'Flur' });
  await insert(db, 'vrk_anlagen', { id: 12, name: 'Kessel' });
  await insert(db, 'vrk_anlagen_teile', { id: 12, bezeichnung: 'Pumpe' });
  await insert(db, 'vrk_prioritaeten', { id: 7, name: 'Hoch', standard: 1 }, { id: 8 });
  await insert(
    db,
    'vrk_massnahmen_katalog',
    { id: 1, cat_id: 50, stamm: 1, text: 'Nachreinigen' },
    { id: 2, cat_id: 50, text: 'Nicht im Stamm' },
    { id: 3, cat_id: 51, stamm: 1, text: 'Andere Kategorie' },
  );
});

async function open(inputs: Partial<MeasureInfo>) {
  const fixture = TestBed.createComponent(MnEditPage);
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  fixture.autoDetectChanges();
  const form = fixture.componentInstance;
  await vi.waitFor(() => expect(form['record']()).toBeDefined());
  await fixture.whenStable();
  return {
    text: () => (fixture.nativeElement as HTMLElement).querySelector('.fields')!.textContent,
    names: () =>
      fixture.debugElement.queryAll(By.css('h2')).map((h2) => h2.nativeElement.textContent.trim()),
    record: () => form['record']()!,
    missing: () => form['missing'](),
    patch: form['patch'].bind(form),
    save: async () => {
      await form['save']();
      await fixture.whenStable();
    },
    photos: () => form['photoModal'](),
    pick: async (column: string, date: string) => {
      vi.spyOn(TestBed.inject(DialogService), 'openPopover').mockResolvedValue(date);
      fixture.debugElement.query(By.css(`#${column}`)).nativeElement.click();
      await fixture.whenStable();
    },
    typeCost: async (value: string) => {
      const input = fixture.debugElement.query(By.css('ion-input'));
      input.triggerEventHandler('ionInput', { target: { value }, detail: { value } });
      await fixture.whenStable();
    },
    switch: async (checked: boolean) => {
      const toggle = fixture.debugElement.query(By.css('ion-toggle'));
      toggle.triggerEventHandler('ionChange', { target: { checked }, detail: { checked } });
      await fixture.whenStable();
    },
    choose: async (name: string, id: number) => {
      const choice = fixture.debugElement
        .queryAll(By.css('choice-field'))
        .find(({ componentInstance }) => componentInstance.name() === name)!;
      choice.componentInstance.take(id);
      await fixture.whenStable();
    },
  };
}

async function stored(columns: string) {
  const sql = `SELECT ${columns} FROM vrk_massnahmen ORDER BY id`;
  return (await db.query<Record<string, unknown>>({ sql, parameters: [] })).rows;
}

const ON = { catid: 50, selectedObjekt_id: 4, refid: 20, komp: 30, questid: 40, selectedItem: 12 };
/** Where nothing else is said. */
const BLANK = {
  stufe_dup: -1,
  bewertung_id: 0,
  gebaeude_id: 0,
  raum_id: 0,
  anlage_id: 0,
  teil_id: 0,
};

it.each<[MeasureInfo['reftyp'], string, object, string, string]>([
  ['ServiceCheck', '', { stufe_dup: 30 }, 'Kategorie Böden', 'mnbilder'],
  ['Reinigung', 'Raum', { bewertung_id: 30, raum_id: 12 }, 'Raum Flur', 'mnbilder'],
  ['Anlagen', 'Bauteil', { bewertung_id: 30, teil_id: 12 }, 'Bauteil Pumpe', 'mnbilder'],
  ['QuickCheck', 'Anlage', { anlage_id: 12 }, 'Anlage Kessel', 'qcmnbilder'],
  ['zb', 'Gebaeude', { gebaeude_id: 12 }, 'Gebäude Altbau', 'zbmnbilder'],
  ['Standart', 'Objekt', { stufe_dup: 30 }, 'Kategorie Böden', 'stmnbilder'],
])('%s, on "%s": stores %o', async (reftyp, typ, columns, shown, pfad) => {
  const [kind, name] = shown.split(' ');
  const heading = new RegExp(`^ ?Maßnahme zu ${name}\\s*Typ\\s*${kind}`);
  const form = await open({ ...ON, reftyp, typ });
  expect(form.text()).toMatch(heading);
  form.patch({ beschreibung: 'Wischen', ultimatum: '2026-05-04' });
  await form.save();
  const measure = { id: A, online_id: 0, mn_art: reftyp, aid: 20, stufe: 50, quest_id: 40 };
  expect(await stored('*')).toMatchObject([{ ...measure, objekt_id: 4, ...BLANK, ...columns }]);

  // the upload of the evaluation finds the photos by its id
  await form.photos();
  expect(opened).toMatchObject([{ pfad, id: A, onlineid: 0, objekt_id: 20 }]);
  expect((await open({ mid: A })).text()).toMatch(heading);
});

it('asks for people only where they can be chosen', async () => {
  TestBed.inject(ToolsService).isAdmin.set(true);
  expect((await open({ ...ON, reftyp: 'Standart' })).text()).toMatch(
    /Bearbeiter 1\s*Bearbeiter auswählen.*Info an\s*keine Auswahl/,
  );
  TestBed.inject(ToolsService).isAdmin.set(false);
  expect((await open({ ...ON, reftyp: 'Standart' })).text()).toMatch(
    /Bearbeiter 1\s*keine Auswahl/,
  );
});

it('takes deadline, people and priority from the newest measure of the same evaluation', async () => {
  const people = { auftraggeber: 3, beauftragter: 4, beauftragter4: 5 };
  const newest = { ...people, ultimatum: '2026-05-04', prio: 8 };
  const others = { infoan: 3, adress_id: 2, nkt1: '2026-06-01', beschreibung: 'Wischen' };
  await insert(
    db,
    'vrk_massnahmen',
    { id: 9, mn_art: 'Anlagen', aid: 20, prio: 7, ultimatum: '2026-01-01' },
    { id: 10, mn_art: 'Anlagen', aid: 20, ...newest, ...others },
    { id: 11, mn_art: 'zb', aid: 20, auftraggeber: 6, ultimatum: '2026-02-02' },
    { id: 12, mn_art: 'Anlagen', aid: 21, auftraggeber: 6, ultimatum: '0000-00-00' },
  );
  const left = { infoan: 0, adress_id: 0, nkt1: '0000-00-00', beschreibung: '' };
  const next = await open({ ...ON, reftyp: 'Anlagen' });
  expect(next.record()).toMatchObject({ ...newest, ...left });
  expect(next.missing()).toBe('Beschreibung');
  expect((await open({ ...ON, reftyp: 'Anlagen', refid: 21 })).missing()).toBe(
    'Beschreibung, Frist',
  );
  const first = await open({ ...ON, reftyp: 'QuickCheck' });
  expect(first.record()).toMatchObject({ prio: 7, auftraggeber: 0, ultimatum: '0000-00-00' });
});

it('stores costs and days, and leaves older costs that are no number until they are changed', async () => {
  const form = await open({ ...ON, reftyp: 'zb' });
  form.patch({ beschreibung: "Müller's Boden" });
  await form.pick('ultimatum', '2026-05-04T00:00:00');
  await form.pick('nkt2', '2026-06-01T00:00:00');
  await form.save();
  const days = { ultimatum: '2026-05-04', nkt2: '2026-06-01', done_by_datum: '0000-00-00' };
  expect(await stored('kosten, ultimatum, nkt2, done_by_datum')).toEqual([{ ...days, kosten: 0 }]);
  const overlays = TestBed.inject(OverlaysService);
  const asks = vi.spyOn(overlays, 'choose').mockResolvedValue(2);
  const tells = vi.spyOn(overlays, 'presentAlert').mockResolvedValue();
  for (const [typed, kosten] of [
    ['12,5', '12.5'],
    ['1.500', '1500'],
    ['ca. 800 Euro', '1500'],
  ]) {
    await form.typeCost(typed);
    await form.save();
    expect(await stored('kosten, beschreibung')).toEqual([
      { kosten, beschreibung: "Müller's Boden" },
    ]);
  }
  expect(asks).toHaveBeenCalledTimes(1);
  expect(tells).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('ca. 800 Euro'));

  await db.query({ sql: "UPDATE vrk_massnahmen SET kosten = 'ca. 800 Euro'", parameters: [] });
  const later = await open({ mid: A });
  later.patch({ beschreibung: 'Wischen' });
  await later.save();
  expect(await stored('kosten, beschreibung')).toEqual([
    { kosten: 'ca. 800 Euro', beschreibung: 'Wischen' },
  ]);
});

it('stores what is complete before the camera opens, which stays closed when that fails', async () => {
  const overlays = TestBed.inject(OverlaysService);
  const tells = vi.spyOn(overlays, 'presentAlert').mockResolvedValue();
  const asks = vi.spyOn(overlays, 'choose');
  const ultimatum = '2026-05-04';
  await insert(db, 'vrk_massnahmen', { id: 9, mn_art: 'zb', beschreibung: 'Wischen', ultimatum });
  const form = await open({ mid: 9 });
  form.patch({ beschreibung: 'Nass wischen' });
  const sql = (text: string) => db.query({ sql: text, parameters: [] });
  await sql(`CREATE TRIGGER stop BEFORE UPDATE ON vrk_massnahmen
    BEGIN SELECT raise(ABORT, 'full'); END`);
  await form.photos();
  expect(tells).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('full'));
  expect(opened).toHaveLength(0);

  await sql('DROP TRIGGER stop');
  await form.photos();
  expect(opened).toHaveLength(1);
  await form.typeCost('1.500');
  await form.photos();
  form.patch({ beschreibung: '' });
  await form.photos();
  expect(opened).toHaveLength(3);
  expect(asks).not.toHaveBeenCalled();
  expect(await stored('beschreibung')).toEqual([{ beschreibung: 'Nass wischen' }]);
});

it.each([
  ['made here', 0],
  ['of the server', 9],
])('the done switch of a measure %s stores what it shows', async (_, online_id) => {
  vi.useFakeTimers({ now: new Date(2026, 4, 4, 0, 30), toFake: ['Date'] });
  try {
    const columns = 'done, done_by_datum, erledigt, erledigt2';
    const carriedOut = { done: '2026-05-04', done_by_datum: '2026-05-04', erledigt: 100 };
    if (online_id) await insert(db, 'vrk_massnahmen', { id: 9, online_id, mn_art: 'zb' });
    const form = await open({ ...ON, reftyp: 'zb', mid: online_id });
    form.patch({ beschreibung: 'Wischen', ultimatum: '2026-05-04' });
    await form.switch(true);
    await form.save();
    expect(await stored(columns)).toEqual([{ ...carriedOut, erledigt2: 100 }]);
    // after the first save as before it: the server gets an open measure as an open one
    await form.switch(false);
    await form.save();
    const none = { done: '0000-00-00', done_by_datum: '0000-00-00', erledigt: 0 };
    expect(await stored(columns)).toEqual([{ ...none, erledigt2: 0 }]);

    await form.pick('done_by_datum', '2026-04-30T00:00:00');
    await form.switch(true);
    await form.save();
    const earlier = { ...carriedOut, done_by_datum: '2026-04-30' };
    expect(await stored(columns)).toEqual([{ ...earlier, erledigt2: 100 }]);
  } finally {
    vi.useRealTimers();
  }
});

it('offers the texts of the category, which take the place of what was typed after a question', async () => {
  const asks = vi.spyOn(TestBed.inject(OverlaysService), 'confirm').mockResolvedValue(false);
  await insert(db, 'vrk_massnahmen', { id: 9, mn_art: 'zb', stufe: 50, beschreibung: 'Wischen' });
  const form = await open({ mid: 9 });
  await form.choose('Standardmaßnahme', 1);
  expect(form.record()).toMatchObject({ ref: 0, beschreibung: 'Wischen' });
  asks.mockResolvedValue(true);
  await form.choose('Standardmaßnahme', 1);
  expect(form.record()).toMatchObject({ ref: 1, beschreibung: 'Nachreinigen' });
  await form.choose('Standardmaßnahme', 0);
  expect(form.record()).toMatchObject({ ref: 0, beschreibung: 'Nachreinigen' });
  expect(asks).toHaveBeenCalledTimes(2);
  expect((await open({ ...ON, catid: 52, reftyp: 'zb' })).names()).not.toContain(
    'Standardmaßnahme',
  );
});

it.each([
  ['', 2],
  ['viele', 2],
  ['4', 4],
  ['9', 5],
])('with "%s" people configured it offers %i', async (value, count) => {
  TestBed.inject(ToolsService).config.set([{ key: 'mn_maxBea', value }]);
  const form = await open({ ...ON, reftyp: 'zb' });
  expect(form.names().filter((name) => name.startsWith('Bearbeiter'))).toHaveLength(count);
});
