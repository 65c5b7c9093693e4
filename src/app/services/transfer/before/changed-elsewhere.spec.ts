import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import { fieldsOf } from '../../../../../server/portfolio/fields';
import type { TrialServer } from '../../../../../server/server';
import { answering } from '../../../../testing/answers';
import { insert } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { wanted } from '../../../../testing/wanted';
import { meterDownload } from '../../../pages/en/en-download';
import { METER_STOCK } from '../../../pages/en/en-stock';
import { equipmentDownload } from '../../../pages/eq/eq-download';
import { EQUIPMENT_STOCK } from '../../../pages/eq/eq-stock';
import { mglDownload } from '../../../pages/mst/mgl/mgl-download';
import { mnDownload } from '../../../pages/mst/mn/mn-download';
import { stoDownload } from '../../../pages/mst/sto/sto-download';
import { ticketDownload } from '../../../pages/mst/ticket/ticket-download';
import { storeRecord } from '../../../pages/record/store-record';
import { DbService } from '../../db/db.service';
import type { Row } from '../../db/schema';
import { ELEMENTS } from '../../elements/kinds';
import { valuesOf } from '../../elements/spez';
import { rowOf as itemRow, storedEquipment } from '../../equipment/equipment';
import { saveReadings } from '../../meters/meters';
import { changedHere, noteHere } from '../../records/server-notes';
import { Server } from '../../server/call';
import { DownloadRoad } from '../download/download-road.service';
import { Stock } from '../download/stock.service';
import { ModuleUpload } from '../modules/module-upload.service';
import { UploadResults } from '../upload/upload-results';
import type { Unguarded } from './changed-elsewhere';
import { UnguardedRecords } from './unguarded.service';

const KINDS = {
  stoerungen: {
    download: stoDownload,
    request: ['uploadmst', 'sto'],
    change:
      "beschreibung = 'Meins', edit_time = '2027-01-01 08:00:00', datum = '2027-02-01T10:30:00.000Z'",
    there: { datum: '2027-02-01 14:00:00' },
    alone: { st_anmerkung: 'vom Tablet', datum: '2027-02-01 14:00:00' },
  },
  mangel: {
    download: mglDownload,
    request: ['uploadmst', 'mgl'],
    change: "bezeichnung = 'Meins', datum = '2027-02-01T00:00:00.000Z', raum_id = 0",
    there: { bezeichnung: 'vom Tablet' },
    alone: { anmerkung: 'vom Tablet', datum: '2027-03-01' },
  },
  ticket: {
    download: ticketDownload,
    request: ['uploadmst', 'ticket'],
    change: "beschreibung = 'Meins', frist = '2027-02-01T00:00:00.000Z'",
    there: { status: 1 },
    alone: { frist: '2027-03-01' },
  },
  massnahmen: {
    download: mnDownload,
    request: ['uploadmn', 'mn'],
    change: "beschreibung = 'Meins', kommentar = 'nur hier', kosten = 12.5",
    there: { erledigt: 35 },
    alone: { nkt1: '2027-03-01', kosten: 1250.5 },
  },
  equipment: {
    download: () => equipmentDownload(() => {}),
    request: ['uploadEq', 'eqs'],
    change: "anmerkung = 'Meins', anzahl = 3",
    there: { anmerkung: 'vom Tablet' },
    alone: { hersteller: 'vom Tablet', bezeichnung: 'Leiter', zustaendiger: 5, raum_id: 7 },
  },
  energie: {
    download: () => meterDownload({ info: async () => {}, act: async () => {} }),
    request: ['uploadEnergie', 'eqs'],
    change: "e_bezeichnung = 'Meins', e_faktor = '1.50'",
    there: { e_bezeichnung: 'vom Tablet' },
    alone: { e_datensammler: 'vom Tablet', e_faktor: '2.50', adress_id: 5, tech_id2: 7 },
  },
} as const;

type Kind = keyof typeof KINDS;

let server: TrialServer;
let db: DbService;

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
});
afterEach(() => server.close());

const sql = async (text: string) =>
  (await db.query<{ id: number; online_id: number; value: string }>({ sql: text, parameters: [] }))
    .rows;

/** Downloads a record that has values in its own fields. */
async function taken(kind: Kind) {
  const { download, request, there } = KINDS[kind];
  const { table, lock } = ELEMENTS[kind];
  const values = new Set(server.rows(valuesOf(kind)).map(({ target_id }) => target_id));
  const record = (server.rows(table) as { id: number; mn_art?: string }[]).find(
    ({ id, mn_art = 'Standart' }) => values.has(id) && mn_art === 'Standart',
  )!;
  const { fetch } = TestBed.runInInjectionContext<{
    fetch: ReturnType<typeof mglDownload>['fetch'];
  }>(download);
  await TestBed.inject(DownloadRoad).take(lock, wanted([record.id]), (_, take) =>
    fetch([[record.id], []], [], take),
  );
  const [{ id }] = await sql(`SELECT id FROM ${table}`);
  return {
    id,
    late: () => TestBed.inject(UnguardedRecords).find({ [kind]: [id] }, new UploadResults()),
    async changeElsewhere(entries: object = there, spez?: readonly object[]) {
      const changed = { ...record, ...entries, online_id: record.id, appmn_id: record.id };
      const [func, list] = request;
      await TestBed.inject(Server).call(func, {}, { body: { [list]: [changed], spez } });
    },
  };
}

it.each(Object.keys(KINDS) as Kind[])(
  "asks about a record that was changed on the user's other device, not about changes from here: %s",
  async (kind) => {
    const { request, change } = KINDS[kind];
    const { table } = ELEMENTS[kind];
    const { id, late, changeElsewhere } = await taken(kind);
    await sql(`UPDATE ${table} SET ${change}`);
    // no upload tells the server of an empty field
    await sql(`UPDATE ${valuesOf(kind)} SET value = ''`);
    expect(await late()).toEqual([]);

    server.fail(request[0], { kind: 'errorAfter' });
    await expect(TestBed.inject(ModuleUpload).send(kind, [id])).rejects.toThrow();
    expect(JSON.stringify(server.rows(table))).toContain('Meins');
    await sql(`UPDATE ${table} SET objekt_id = 2`);
    expect(await late()).toEqual([]);

    await changeElsewhere();
    expect(await late()).toMatchObject([{ id }]);
  },
);

it.each(Object.keys(KINDS) as Kind[])(
  'what only others have changed comes without a question, and goes up as it came: %s',
  async (kind) => {
    const { change, alone } = KINDS[kind];
    const { table, speztyp } = ELEMENTS[kind];
    // the fields that they fill were added since this device got its account
    await insert(db, 'vrk_spezifikationen', { id: 999, speztyp });
    const { id, late, changeElsewhere } = await taken(kind);
    const [{ online_id }] = await sql(`SELECT online_id FROM ${table}`);
    const valuesThere = () =>
      server
        .rows(valuesOf(kind))
        .filter(({ target_id }) => target_id === online_id)
        .map(({ target_id, spez_id, value }) => ({ target_id, spez_id, value }));
    const [first, ...others] = valuesThere();
    const values = [{ ...first, value: '12,50' }, ...others];
    const [own] = change.split(',');
    const [column, text] = own.split(' = ');
    const [before] = await sql(`SELECT quote(${column}) AS value FROM ${table}`);
    await sql(`UPDATE ${table} SET ${own}`);
    await changeElsewhere(alone, values);
    expect(await late()).toEqual([]);
    // what has come is nothing to send
    await sql(`UPDATE ${table} SET ${column} = ${before.value}`);
    expect(await changedHere(db, kind, [id])).toEqual(new Set());

    await sql(`UPDATE ${table} SET ${own}`);
    // a meter isn't compared before something was changed here
    expect(await late()).toEqual([]);
    await TestBed.inject(ModuleUpload).send(kind, [id]);
    const now = (server.rows(table) as { id: number }[]).find((row) => row.id === online_id);
    expect(now).toMatchObject({ ...alone, [column]: text.slice(1, -1) });
    expect(valuesThere()).toEqual(expect.arrayContaining(values));
  },
);

it.each<[string, object, string, string]>([
  ['its notifier is another one, whose id is not compared', { st_melder2: 'Er' }, '', 'st_melder2'],
  ['the answer may only lack a field', {}, '', 'value'],
  [
    'nobody knows whether the server has had it',
    {},
    "UPDATE lokal_notes SET note = 'posted ' || substr(note, 8) WHERE note LIKE 'server {%'",
    'st_anmerkung',
  ],
])('asks about a whole fault where %s', async (_, entries, prepare, field) => {
  const { late, changeElsewhere } = await taken('stoerungen');
  if (prepare) await sql(prepare);
  const values = server.rows('vrk_stoerungen_spez').map((each) => ({ ...each, value: '' }));
  const theirs = { st_anmerkung: 'Seins', ...entries };
  await changeElsewhere(theirs, field === 'value' ? values : undefined);
  const fields = (await late()).flatMap(({ differences }) =>
    differences!.map((each) => each.field),
  );
  const named = new Set(fields.map((each) => each.split(' ')[0]));
  expect(named).toEqual(new Set(['st_anmerkung', field]));
});

const fieldsIn = (open: readonly Unguarded[]) =>
  open.flatMap(({ differences }) => differences!.map(({ field }) => field));

describe('equipment that others have moved, while only a remark was entered here,', () => {
  const item = async () =>
    (await sql('SELECT * FROM vrk_equipment'))[0] as unknown as Row<'vrk_equipment'>;
  const rooms = () => server.rows('vrk_raumbuch').filter(({ geschoss }) => geschoss > 0);

  it('comes to its new place with all that they have done, also where the device knows no room', async () => {
    const { id, late, changeElsewhere } = await taken('equipment');
    await sql("UPDATE vrk_equipment SET anmerkung = 'Meins', in_bearbeitung = 1");
    const { id: raum_id, geschoss, objekt_id, gebaeude } = rooms().at(-1)!;
    const place = { objekt_id, gebaeude_id: gebaeude, raum_id };
    await changeElsewhere({ ...place, hersteller: 'Seiner', zustaendiger: 5 });
    expect(await late()).toEqual([]);
    const theirs = { ...place, hersteller: 'Seiner', zustaendiger: 5 };
    expect(await item()).toMatchObject({ ...theirs, geschoss, objektlos: 0, anmerkung: 'Meins' });

    await changeElsewhere({ objekt_id: 0, gebaeude_id: 0, raum_id: 0, objektlos: 1 });
    expect(await late()).toEqual([]);
    expect(await item()).toMatchObject({ objekt_id: 0, raum_id: 0, geschoss: 0, objektlos: 1 });
    await TestBed.inject(ModuleUpload).send('equipment', [id]);
    expect(server.rows('vrk_equipment')).toContainEqual(
      expect.objectContaining({ objekt_id: 0, anmerkung: 'Meins' }),
    );
  });

  it.each(['gebaeude_id = 77', 'raum_id = 77', 'objekt_id = 77, gebaeude_id = 0, raum_id = 0'])(
    'is asked about where it was moved here, too: %s',
    async (own) => {
      const { late, changeElsewhere } = await taken('equipment');
      await sql(`UPDATE vrk_equipment SET ${own}`);
      const { bezeichnung2: _, ...before } = await item();
      await changeElsewhere({ raum_id: 78, hersteller: 'Seiner' });
      expect(fieldsIn(await late())).toEqual(['raum_id']);
      expect(await item()).toMatchObject({ ...before, hersteller: 'Seiner' });
    },
  );

  it('stays on the floor that its room was moved to, where they have left it in that room', async () => {
    const { late, changeElsewhere } = await taken('equipment');
    await sql("UPDATE vrk_equipment SET anmerkung = 'Meins', geschoss = 77");
    await changeElsewhere({ hersteller: 'Seiner' });
    expect([await late(), await item()]).toMatchObject([
      [],
      { hersteller: 'Seiner', geschoss: 77 },
    ]);
  });
});

it('asks about the energy source of a meter where its medium was changed here', async () => {
  const { late, changeElsewhere } = await taken('energie');
  await sql('UPDATE vrk_energie SET tech_id = 77');
  await changeElsewhere({ tech_id2: 78, adress_id: 5 });
  expect(fieldsIn(await late())).toEqual(['tech_id2']);
});

it('asks about a "0" in a blank text and about "1.10" in place of "1.1", which others have changed too', async () => {
  const { id, late, changeElsewhere } = await taken('equipment');
  const values = valuesOf('equipment');
  const enter = (rfid: string, value: string) =>
    Promise.all([
      sql(`UPDATE vrk_equipment SET rfid = '${rfid}'`),
      sql(`UPDATE ${values} SET value = '${value}'`),
    ]);
  await enter('', '1.1');
  await noteHere(db, 'equipment', [id]);
  await enter('0', '1.10');
  await changeElsewhere(
    { rfid: 'E-7' },
    server.rows(values).map((each) => ({ ...each, value: '1.2' })),
  );
  const there = (await late()).flatMap(({ differences }) => differences!.map((each) => each.there));
  expect(new Set(there)).toEqual(new Set(['E-7', '1.2']));
});

it('waits for all kinds at once where no answer comes', async () => {
  const { id: mangel } = await taken('mangel');
  const { id: ticket } = await taken('ticket');
  const call = vi.spyOn(TestBed.inject(Server), 'call');
  server.fail('downloadMst', { kind: 'noReply' }, 2);
  const records = { mangel: [mangel], ticket: [ticket] };
  void TestBed.inject(UnguardedRecords).find(records, new UploadResults());
  await vi.waitFor(() => expect(call).toHaveBeenCalledTimes(2));
});

/** The first defect with values gets others elsewhere. */
async function enterInDefect(
  values: Readonly<Record<number, string>>,
  entries: object = {},
): Promise<void> {
  const owners = new Set(server.rows('vrk_mangel_spez').map(({ target_id }) => target_id));
  const record = server.rows('vrk_mangel').find(({ id }) => owners.has(id))!;
  const spez = Object.entries(values).map(([spez_id, value]) => ({
    target_id: record.id,
    spez_id: Number(spez_id),
    value,
  }));
  const body = { mgl: [{ ...record, ...entries, online_id: record.id }], spez };
  await TestBed.inject(Server).call('uploadmst', {}, { body });
}

it('notices another time of the same day in a user-defined field', async () => {
  const [{ spez_id }] = server.rows('vrk_mangel_spez');
  await enterInDefect({ [spez_id]: '2027-05-17 14:30:00' });
  const { late } = await taken('mangel');
  await enterInDefect({ [spez_id]: '2027-05-17 10:00:00' });
  expect(await late()).toEqual([]);
  const values = await sql(`SELECT value FROM vrk_mangel_spez WHERE spez_id = ${spez_id}`);
  expect(values).toEqual([{ value: '2027-05-17 10:00:00' }]);
});

it.each([
  ['12,5', '12.5', false],
  ['1.250,50', '1250.5', false],
  ['1,500', '1.500', true],
  ['55/40', '55/45', true],
])('a user-defined field with "%s" here and "%s" there: asks? %s', async (here, there, asks) => {
  const [{ spez_id }] = server.rows('vrk_mangel_spez');
  const { late } = await taken('mangel');
  await sql(`UPDATE vrk_mangel_spez SET value = '${here}' WHERE spez_id = ${spez_id}`);
  await enterInDefect({ [spez_id]: there });
  const told = (await late()).flatMap(({ differences }) => differences);
  expect(told).toEqual(asks ? [{ field: `value ${spez_id}`, here, there }] : []);
});

it('lets a record leave that is to replace such a field, also from a full storage', async () => {
  const id = 1;
  const differences = [{ field: 'value 23', here: '', there: 'V-12' }];
  await sql(`CREATE TEMP TRIGGER full BEFORE INSERT ON vrk_mangel_spez
    BEGIN SELECT raise(FAIL, 'database or disk is full'); END`);
  answering();
  const record = { kind: 'mangel', id, online_id: id, differences } as const;
  const decided = TestBed.inject(UnguardedRecords).decided([record], new UploadResults());
  expect(await decided).toBe(true);
});

it('asks about a field that only others have filled where that gets lost, and only once', async () => {
  const fields = fieldsOf('mangel');
  await insert(db, 'vrk_spezifikationen', ...fields);
  const [first, second] = fields.map(({ id }) => id);
  await enterInDefect({ [first]: 'Süd' });
  const { late } = await taken('mangel');
  // beside a new status nobody can tell whether the rest still fits
  await enterInDefect({ [first]: 'Süd', [second]: 'V-12' }, { status: 77 });
  const found = await late();
  const status = { field: 'status', there: '77' };
  expect(found).toMatchObject([
    { differences: [status, { field: `value ${second}`, there: 'V-12' }] },
  ]);

  // a server that only adds values has to be told
  answering();
  expect(await TestBed.inject(UnguardedRecords).decided(found, new UploadResults())).toBe(true);
  const values = await sql(`SELECT value FROM vrk_mangel_spez WHERE spez_id = ${second}`);
  expect(values).toEqual([{ value: '' }]);

  // without any value here none of them goes up
  await sql('DELETE FROM vrk_mangel_spez');
  expect(await late()).toMatchObject([{ differences: [status] }]);
});

it('asks about equipment that has gone up before and stayed for an inventory', async () => {
  const { id, late, changeElsewhere } = await taken('equipment');
  await insert(db, 'vrk_equipment_inventur', { id: 1 });
  await sql("UPDATE vrk_equipment SET anmerkung = 'Meins'");
  await TestBed.inject(ModuleUpload).send('equipment', [id]);
  await sql("UPDATE vrk_equipment SET anmerkung = 'Neues', in_bearbeitung = 1");
  expect(await late()).toEqual([]);
  await changeElsewhere();
  expect(await late()).toMatchObject([{ id }]);
});

it('asks before a meter of the whole stock, which is never locked, takes the place of newer entries', async () => {
  const meters = server.rows('vrk_energie');
  const { id: online_id } = meters[0];
  expect(await TestBed.inject(Stock).download(METER_STOCK)).toBe(true);
  await sql(`UPDATE vrk_energie SET e_bezeichnung = 'Meins' WHERE online_id = ${online_id}`);
  const [{ id }] = await sql(`SELECT id FROM vrk_energie WHERE online_id = ${online_id}`);
  const late = () => TestBed.inject(UnguardedRecords).find({ energie: [id] }, new UploadResults());
  expect(await late()).toEqual([]);
  const eqs = [{ ...meters[0], online_id, e_bezeichnung: 'von Kollegen' }];
  await TestBed.inject(Server).call('uploadEnergie', {}, { body: { eqs } });
  expect(await late()).toMatchObject([{ id }]);
});

it('asks about no meter that was only read: the rest of it becomes as on the server', async () => {
  const { id, late, changeElsewhere } = await taken('energie');
  await saveReadings(db, id, '[]', true);
  await changeElsewhere();
  expect(await late()).toEqual([]);
});

it('asks about equipment of the whole stock that the same user has edited on his other device', async () => {
  const [item] = server.rows('vrk_equipment');
  expect(await TestBed.inject(Stock).download(EQUIPMENT_STOCK)).toBe(true);
  const [{ id }] = await sql(`SELECT id FROM vrk_equipment WHERE online_id = ${item.id}`);
  const stored = (await storedEquipment(db, 'id', id))!;
  await storeRecord(db, 'equipment', id, itemRow({ ...stored, anmerkung: 'Meins' }, 2));
  const records = { equipment: [id] };
  const late = () => TestBed.inject(UnguardedRecords).find(records, new UploadResults());
  expect(await late()).toEqual([]);
  const eqs = [{ ...item, online_id: item.id, anmerkung: 'vom Tablet' }];
  await TestBed.inject(Server).call('uploadEq', {}, { body: { eqs } });
  expect(await late()).toMatchObject([{ id, differences: [{ field: 'anmerkung' }] }]);
});
