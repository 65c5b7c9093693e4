import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import { DialogService } from '../../../components/dialog/dialog.service';
import { DbService } from '../../../services/db/db.service';
import { NewIds } from '../../../services/places/sync/new-ids.service';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { Prompts } from '../../../services/screen/prompts.service';
import { SharedService } from '../../../services/state/shared.service';
import { ToolsService } from '../../../services/state/tools.service';
import { UploadRoad } from '../../../services/transfer/upload/upload-road.service';
import { Unfinished } from '../../../services/unfinished/unfinished.service';
import type { FormRecord } from '../../record/record-kind';
import { DaFormsComponent } from './da-forms.component';

const NEW = 1000000;
const HERE = { objekt_id: 1, geb_id: 2 };

let db: DbService;
let fixture: ComponentFixture<DaFormsComponent>;
let forms: DaFormsComponent;

/** Building 2 has floor 10 with rooms 11 and 12; installation 5 in room 11 has components 1 and 2. */
beforeEach(async () => {
  TestBed.configureTestingModule({
    providers: [provideDatabase(), provideIonicAngular(), provideTranslateService()],
  });
  db = TestBed.inject(DbService);
  configure();
  vi.spyOn(TestBed.inject(OverlaysService), 'confirm').mockResolvedValue(true);
  await insert(db, 'vrk_objekte', { id: 1, in_bearbeitung: 1 });
  await insert(
    db,
    'vrk_raumbuch',
    { id: 10, objekt_id: 1, gebaeude: 2 },
    { id: 11, objekt_id: 1, geschoss: 10, tech_id: 311, bezeichnung: 'Flur' },
    { id: 12, objekt_id: 1, geschoss: 10 },
  );
  await insert(db, 'vrk_anlagen', { id: 5, ...HERE, raum_id: 11, tech_id: 431, name: 'Zuluft' });
  await insert(
    db,
    'vrk_anlagen_teile',
    { id: 1, anlage_id: 5, raum_id: 12, tech_id: 431, bezeichnung: 'Motor' },
    { id: 2, anlage_id: 5, bezeichnung: 'Filter' },
  );
  await insert(
    db,
    'vrk_categories',
    { id: 31, ref: 3, level: 2 },
    { id: 311, ref: 31, level: 3, name: 'Flur' },
    { id: 43, ref: 4, level: 2 },
    { id: 431, ref: 43, level: 3, name: '431 Anlagen', spez: '7', spezanlagen: '7' },
    { id: 432, ref: 43, level: 3, name: '432 Teilklima' },
  );
  await insert(db, 'vrk_spezifikationen', {
    id: 7,
    name: 'Bauart',
    speztyp: 'anlage',
    typ: 'text',
  });
  const [typ, standardtext] = ['anlage', 'Zuluftanlage'];
  await insert(db, 'vrk_standardbezeichnungen', { id: 8, kat_id: 431, typ, standardtext });

  fixture = TestBed.createComponent(DaFormsComponent);
  fixture.componentRef.setInput('page', 'DaAnlagenPage');
  fixture.autoDetectChanges();
  forms = fixture.componentInstance;
});

function configure(values: Record<string, string> = {}): void {
  const all = { techstruktur_din277_id: '3', techstruktur_din276_id: '4', standardbez: '1' };
  const config = Object.entries({ ...all, ...values }).map(([key, value]) => ({ key, value }));
  TestBed.inject(ToolsService).config.set(config);
}

/** The form on top, once it is drawn. */
async function form() {
  await fixture.whenStable();
  return forms['forms']().at(-1)!;
}

async function save(values: Partial<FormRecord> = {}): Promise<void> {
  const top = await form();
  top.state.patch(values);
  await top['saveElement']();
}

const sql = async (text: string) => (await db.query({ sql: text, parameters: [] })).rows;
const back = () => sql('UPDATE vrk_objekte SET in_bearbeitung = 0');

it.each([
  ['raeume', 11, 'vrk_raumbuch'],
  ['anlagen', 5, 'vrk_anlagen'],
  ['teile', 1, 'vrk_anlagen'],
] as const)(
  '%s wait for an upload of their own only when their object is back',
  async (kind, id, table) => {
    const marked = () => sql(`SELECT id FROM ${table} WHERE in_bearbeitung = 1`);
    await forms.edit(kind, id);
    await save();
    expect(await marked()).toEqual([]);
    await back();
    await save();
    expect(await marked()).toHaveLength(1);
  },
);

it('a new record starts as the last one ended', async () => {
  await forms.addRaum({ ...HERE, etage_id: 10 });
  await save({ bezeichnung: 'WC', tech_id: 311 });
  // on the same floor, also from the form of the last one
  await forms['next'](await form(), forms['cards']().at(-1)!);
  expect((await form()).place().etage_id).toBe(10);
  await forms.addRaum({ ...HERE, etage_id: 10 });
  expect((await form()).record()).toMatchObject({ id: 0, tech_id: 311 });
  expect(await sql(`SELECT objekt_id, geschoss FROM vrk_raumbuch WHERE id = ${NEW}`)).toEqual([
    { objekt_id: 1, geschoss: 10 },
  ]);

  await forms.edit('anlagen', 5);
  await save({ tech_id: 432 });
  await forms.addAnlage(HERE);
  expect((await form()).record().tech_id).toBe(432);
  expect((await form()).place().raum_id).toBe(0);
  // what follows from the form of a saved one stands beside it
  await forms.edit('anlagen', 5);
  await forms['next'](await form(), forms['cards']().at(-1)!);
  expect((await form()).place()).toEqual({ ...HERE, etage_id: 10, raum_id: 11 });
  await forms.addBauteil(5);
  expect((await form()).record()).toMatchObject({ id: 0, anlage_id: 5, tech_id: 432 });
  expect((await form()).place().raum_id).toBe(11);
});

it('a component without a category has the fields of its installation, but needs one', async () => {
  await forms.edit('teile', 2);
  const component = await form();
  await vi.waitFor(() => expect(component['shown']().spez).toMatchObject([{ id: 7 }]));
  expect(component['missing']()).toBe('GENERAL.GENERAL.category');
});

it('another category takes the standard designation away', async () => {
  await sql('UPDATE vrk_anlagen SET standardbezeichnung = 8');
  await forms.edit('anlagen', 5);
  const anlage = await form();
  const [field] = anlage['fields']();
  const offered = () => anlage['choicesOf'](field, anlage.record(), anlage.lists());
  expect([field.column, offered()]).toMatchObject(['standardbezeichnung', [{ id: 8 }]]);
  expect(anlage.record()['standardbezeichnung']).toBe(8);
  anlage['classify']({ tech_id: 432, regisfacid: '' });
  expect([anlage.record()['standardbezeichnung'], offered()]).toEqual([0, []]);
});

it('where codes follow a rule, made-up ones are refused and copies have none', async () => {
  configure({ sco: 'ovra' });
  await forms.copy('anlagen', 5, 'Zuluft');
  expect((await form()).record()).toMatchObject({
    name: 'Zuluft (GENERAL.GENERAL.copy)',
    barcode: '',
  });
  expect((await form())['missing']()).toBe('GENERAL.GENERAL.barcode');
  await forms.addBauteil(5);
  (await form()).state.patch({ bezeichnung: 'Riemen' });
  expect((await form())['missing']()).toBe('GENERAL.GENERAL.barcode');
  (await form())['take']('A-17');
  expect((await form())['missing']()).toBe('');
  await forms.addRaum({ ...HERE, etage_id: 10 });
  expect((await form())['missing']()).not.toContain('GENERAL.GENERAL.barcode');
});

it('a copy takes along what its form holds, and the source keeps what is stored', async () => {
  const costs = { id: 9, name: 'Kosten', speztyp: 'anlage', typ: 'currency', pos: 1 };
  await insert(db, 'vrk_spezifikationen', costs);
  await sql(`UPDATE vrk_categories SET spezanlagen = '7,9' WHERE id = 431`);
  await insert(
    db,
    'vrk_spezifikation_value_anlagen',
    { target_id: 5, spez_id: 7, value: 'Riemen' },
    { target_id: 5, spez_id: 9, value: '12,50 EUR' },
  );
  await forms.edit('anlagen', 5);
  const source = await form();
  await vi.waitFor(() => expect(source['shown']().spez).toHaveLength(2));
  source['shown']().spez[0].value = 'direkt';
  source.state.patch({ hersteller: 'Nord' });
  await forms['copyOf'](source, forms['cards']()[0]);
  expect((await form()).record().id).toBe(NEW);
  expect(forms['cards']()).toHaveLength(1);
  expect(await sql('SELECT name, hersteller FROM vrk_anlagen ORDER BY id')).toEqual([
    { name: 'Zuluft', hersteller: '' },
    { name: 'Zuluft (GENERAL.GENERAL.copy)', hersteller: 'Nord' },
  ]);
  const values = 'SELECT target_id, value FROM vrk_spezifikation_value_anlagen WHERE target_id > 0';
  expect(await sql(`${values} ORDER BY target_id, spez_id`)).toEqual([
    { target_id: 5, value: 'Riemen' },
    { target_id: 5, value: '12,50 EUR' },
    { target_id: NEW, value: 'direkt' },
    { target_id: NEW, value: '12,50 EUR' },
  ]);
});

it('a copy of what is entered is as complete as what is saved', async () => {
  configure({ regisaktiv: '1' });
  await forms.edit('anlagen', 5);
  const source = await form();
  source.state.patch({ tech_id: 0 });
  await forms['copyOf'](source, forms['cards']()[0]);
  expect(await sql('SELECT id FROM vrk_anlagen')).toHaveLength(1);
  source.state.patch({ tech_id: 432, regisfacid: '' });
  await forms['copyOf'](source, forms['cards']()[0]);
  expect(await sql(`SELECT regisfacid FROM vrk_anlagen WHERE id = ${NEW}`)).toEqual([
    { regisfacid: '432' },
  ]);
});

it('the first save of a copy brings its components into its room, and no other save does', async () => {
  const rooms = async () =>
    (await sql('SELECT raum_id FROM vrk_anlagen_teile ORDER BY id')).map((row) =>
      Object.values(row as object).at(0),
    );
  await forms.copy('anlagen', 5, 'Zuluft');
  forms['close'](forms['cards']()[0]);
  await forms.edit('anlagen', 5);
  await save();
  expect(await rooms()).toEqual([12, 0, 0, 12]);
  await forms.copy('anlagen', 5, 'Zuluft');
  await save();
  expect(await rooms()).toEqual([12, 0, 0, 12, 11, 11]);
  await sql(`UPDATE vrk_anlagen_teile SET raum_id = 12 WHERE id >= ${NEW}`);
  await save();
  expect((await rooms()).slice(2)).toEqual([12, 12, 12, 12]);
});

it('the components of a copy come into the room that is chosen after its first photo', async () => {
  await forms.copy('anlagen', 5, 'Zuluft');
  const copy = await form();
  copy.state.patch({ name: 'Abluft' });
  expect(await copy['keep']()).toBe(true);
  copy.place.update((place) => ({ ...place, raum_id: 12 }));
  await save();
  const moved = await sql(`SELECT raum_id FROM vrk_anlagen_teile WHERE id >= ${NEW}`);
  expect(moved).toEqual([{ raum_id: 12 }, { raum_id: 12 }]);
});

it('a missing room is made over the form that asks for it, on a floor that is made for it', async () => {
  vi.spyOn(TestBed.inject(Prompts), 'presentPrompt').mockResolvedValue('Dach');
  await forms.addBauteil(5);
  const component = await form();
  await forms['make']('raum_id', component);
  const room = await form();
  expect(room.place()).toEqual({ ...HERE, etage_id: 10, raum_id: 0 });
  await forms['make']('etage_id', room);
  expect(component.place().raum_id).toBe(11);
  await save({ bezeichnung: 'Technik', tech_id: 311 });
  expect(component.place()).toEqual({ ...HERE, etage_id: NEW, raum_id: NEW + 1 });
  expect(
    await sql(`SELECT bezeichnung, gebaeude, geschoss FROM vrk_raumbuch WHERE id >= ${NEW}`),
  ).toEqual([
    { bezeichnung: 'Dach', gebaeude: 2, geschoss: 0 },
    { bezeichnung: 'Technik', gebaeude: 0, geschoss: NEW },
  ]);
});

it('what was left in a building that is gone goes on in the one that is chosen now', async () => {
  await insert(db, 'vrk_raumbuch_gebaeude', { id: 3, objekt_id: 1 });
  const left = { values: { name: 'Pumpe' }, fields: {}, moved: true };
  await insert(db, 'lokal_unfinished', {
    id: 1,
    page: 'DaAnlagenPage',
    kind: 'anlagen',
    record_id: 0,
    name: 'Pumpe',
    hidden_at: 1,
    objekt_id: 1,
    gebaeude_id: 99,
    opened: '{}',
    entries: JSON.stringify(left),
  });
  const dialog = vi.spyOn(TestBed.inject(DialogService), 'openDialog');
  const unfinished = TestBed.inject(Unfinished);
  const goOn = async () => {
    unfinished.chosen.set((await unfinished.left())[0]);
    await vi.waitFor(() => expect(unfinished.chosen()).toBeUndefined());
  };
  dialog.mockResolvedValueOnce(undefined);
  await goOn();
  expect(forms['cards']()).toEqual([]);

  dialog.mockResolvedValueOnce({ elementid: 3, elementname: '' });
  await goOn();
  const pump = await form();
  await vi.waitFor(() => expect(pump.record()['name']).toBe('Pumpe'));
  expect(pump.place()).toMatchObject({ objekt_id: 1, geb_id: 3 });

  // what was begun outside stays there
  await sql('UPDATE lokal_unfinished SET gebaeude_id = 0, hidden_at = 1');
  await goOn();
  expect((await form()).place()).toMatchObject({ objekt_id: 1, geb_id: 0 });
  expect(dialog).toHaveBeenCalledTimes(2);
});

it('stores nothing while an upload runs', async () => {
  await forms.edit('anlagen', 5);
  const busy = vi.spyOn(TestBed.inject(UploadRoad), 'busy').mockReturnValue(true);
  await save({ name: 'Abluft' });
  await forms.copy('anlagen', 5, 'Zuluft');
  await forms.addBauteil(5);
  expect(forms['cards']()).toHaveLength(1);
  expect(await sql('SELECT name FROM vrk_anlagen')).toEqual([{ name: 'Zuluft' }]);
  busy.mockReturnValue(false);
  await save();
  expect(await sql('SELECT name FROM vrk_anlagen')).toEqual([{ name: 'Abluft' }]);
});

describe('after an upload from a page that lies over the form', () => {
  const ended = async () => {
    TestBed.inject(SharedService).uploadEnded.next();
    await new Promise((done) => setTimeout(done, 50));
    return forms['cards']().length;
  };

  it('a form closes when its object is back, but not with what was entered', async () => {
    await forms.edit('anlagen', 5);
    (await form()).state.patch({ name: 'Abluft' });
    await back();
    expect(await ended()).toBe(1);
    await save();
    expect(await ended()).toBe(0);
  });

  it.each(["''", 'NULL', "'undefined'"])(
    'a component stays open over an installation with the code %s, and so does the code made up for it',
    async (code) => {
      await sql(`UPDATE vrk_anlagen SET barcode = ${code}`);
      await forms.edit('anlagen', 5);
      const { barcode } = (await form()).record();
      await forms.edit('teile', 1);
      await form();
      expect(await ended()).toBe(2);
      expect(forms['forms']()[0].record().barcode).toBe(barcode);
      await sql("UPDATE vrk_anlagen SET name = 'Abluft'");
      expect(await ended()).toBe(1);
      expect((await form()).record()).toMatchObject({ name: 'Abluft', barcode });
    },
  );

  it('it keeps what is entered while it looks', async () => {
    await forms.edit('anlagen', 5);
    const anlage = await form();
    const done = ended();
    anlage.state.patch({ name: 'Abluft' });
    await done;
    expect((await form()).record()['name']).toBe('Abluft');
  });

  it('it shows what was changed or deleted elsewhere', async () => {
    await forms.edit('anlagen', 5);
    await form();
    await sql('UPDATE vrk_anlagen SET raum_id = 0');
    await ended();
    expect((await form()).place().raum_id).toBe(0);
    await sql('DELETE FROM vrk_anlagen');
    expect(await ended()).toBe(0);
  });

  it('it goes on with the ids of the server', async () => {
    await forms.addAnlage(HERE);
    await save({ name: 'Abluft', tech_id: 431 });
    const anlage = await form();
    anlage.state.patch({ hersteller: 'Nord' });
    const ids = TestBed.inject(NewIds);
    const how = { tosend: false };
    await ids.take({ kind: 'objekte', rows: [] }, [{ altID: 1, neuID: 60 }], how);
    await ids.take({ kind: 'anlagen', rows: [] }, [{ altID: NEW, neuID: 70 }], how);
    await save();
    expect(
      await sql('SELECT hersteller, objekt_id, online_id FROM vrk_anlagen WHERE id = 70'),
    ).toEqual([{ hersteller: 'Nord', objekt_id: 60, online_id: 70 }]);
  });
});
