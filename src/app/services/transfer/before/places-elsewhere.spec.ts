import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import { colleague } from '../../../../../e2e/colleague';
import type { Fault } from '../../../../../server/faults';
import type { TrialServer } from '../../../../../server/server';
import { answering } from '../../../../testing/answers';
import { downloadPlaces, firstInstallation } from '../../../../testing/downloaded';
import { A } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { listening } from '../../../../testing/told';
import { DA_ANLAGE } from '../../../pages/da/forms/kinds';
import { openRecord, storePlace } from '../../../pages/register/record-data';
import { Back } from '../../back/back.service';
import { DbService } from '../../db/db.service';
import type { Row } from '../../db/schema';
import { PLACES } from '../../elements/kinds';
import { CheckOut } from '../../places/collection/check-out.service';
import { ObjectInfo } from '../../places/collection/object-info';
import { ObjectUpload } from '../../places/collection/object-upload.service';
import { ChangeMarks } from '../../places/register/change-marks.service';
import { RecordUpload } from '../../places/register/record-upload.service';
import { OverlaysService } from '../../screen/overlays.service';
import { Server } from '../../server/call';
import { Requests } from '../../server/request';
import { UploadResults } from '../upload/upload-results';
import { PlacesElsewhere } from './places-elsewhere.service';
import { UnguardedRecords } from './unguarded.service';

let server: TrialServer;
let db: DbService;
let call: Awaited<ReturnType<typeof colleague>>;
let asked: string[];
let answer: string;
let told: string[];

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  call = await colleague(server);
  [asked, answer, told] = [[], 'hier lassen', []];
  listening(told);
  vi.spyOn(TestBed.inject(OverlaysService), 'confirm').mockResolvedValue(true);
  answering(() => answer, asked);
  await downloadPlaces(server, db);
});
afterEach(() => server.close());

const TABLES = { raeume: 'vrk_raumbuch', anlagen: 'vrk_anlagen' } as const;
const LISTS = { raeume: 'raume', anlagen: 'anlagen' } as const;
type Kind = keyof typeof TABLES;

const there = (kind: Kind, id: number) =>
  server.rows(TABLES[kind]).find((row) => row.id === id) as Record<string, unknown>;
const room = () => server.rows('vrk_raumbuch').find(({ geschoss }) => geschoss > 0)!.id;
const upload = (kind: Kind, id: number) => TestBed.inject(RecordUpload).upload(kind, [id]);

/** As forms do it. */
const change = (kind: Kind, id: number, set: string) =>
  TestBed.inject(ChangeMarks).mark(kind, id, true, [
    { sql: `UPDATE ${TABLES[kind]} SET ${set} WHERE id = ?`, parameters: [id] },
  ]);

/** A colleague gets hold of it once the user has uploaded from his other device, which ends the lock. */
async function changeElsewhere(kind: Kind, id: number, entries: object): Promise<void> {
  await TestBed.inject(ChangeMarks).lock();
  await TestBed.inject(Server).call(
    'setAppNull',
    { typ: kind },
    { body: { data1: [id] }, accepts: 'empty' },
  );
  await call('daUpload', { [LISTS[kind]]: [{ ...there(kind, id), online_id: id, ...entries }] });
}

it("names what differs when a colleague's changes of a room would be replaced", async () => {
  const id = room();
  await change('raeume', id, "bezeichnung = 'Heizungsraum', flaeche = 20.5");
  await changeElsewhere('raeume', id, { bezeichnung: 'Pumpenraum', flaeche: 99.5 });
  const { flaeche } = there('raeume', id);
  await upload('raeume', id);
  expect(asked).toEqual([
    expect.stringMatching(
      /Hochladen ersetzt es: Raum Heizungsraum .+: Raumname \(hier Heizungsraum, dort Pumpenraum\), Fläche \(hier .+, dort 99,5\)$/,
    ),
  ]);
  expect(there('raeume', id)).toMatchObject({ bezeichnung: 'Pumpenraum', flaeche });
  expect(server.calls.filter(({ call }) => call === 'objekinfoherunterladen')).toHaveLength(1);

  answer = 'trotzdem hochladen';
  await upload('raeume', id);
  expect(there('raeume', id)).toMatchObject({ bezeichnung: 'Heizungsraum' });
});

it('tells the names "1.1" and "1.10" apart', async () => {
  const id = room();
  await change('raeume', id, "bezeichnung = '1.1'");
  await upload('raeume', id);
  await change('raeume', id, 'flaeche = 8');
  await changeElsewhere('raeume', id, { bezeichnung: '1.10' });
  await upload('raeume', id);
  expect([asked, there('raeume', id)]).toMatchObject([[], { bezeichnung: '1.10', flaeche: 8 }]);
});

it('asks nothing when only this device was at work, also after a lost answer', async () => {
  const id = room();
  await change('raeume', id, "bezeichnung = 'Neu', flaeche = '12.50', barcode = ''");
  server.fail('daUpload', { kind: 'errorAfter' });
  await upload('raeume', id);
  await change('raeume', id, "bezeichnung = 'Neuer', umfang = 8");
  await upload('raeume', id);
  expect([asked, there('raeume', id).bezeichnung]).toEqual([[], 'Neuer']);
});

it('leaves a component alone that was changed there only, and asks where it was changed on both sides', async () => {
  const { anlage, teile } = firstInstallation(server);
  const [part] = teile;
  const now = () => server.rows('vrk_anlagen_teile').find(({ id }) => id === part.id)!.spez1;
  const bauteile = (spez1: string) => [{ ...part, online_id: part.id, spez1 }];
  await call('daUpload', { bauteile: bauteile('Kollege') });
  await change('anlagen', anlage.id, "bemerkung = 'Meine'");
  await upload('anlagen', anlage.id);
  expect([asked, now(), there('anlagen', anlage.id).bemerkung]).toEqual([[], 'Kollege', 'Meine']);

  await TestBed.inject(ChangeMarks).mark('teile', part.id, true, [
    { sql: `UPDATE vrk_anlagen_teile SET spez1 = 'Meins' WHERE id = ${part.id}`, parameters: [] },
  ]);
  await call('daUpload', { bauteile: bauteile('Noch einer') });
  await upload('anlagen', anlage.id);
  expect(asked).toEqual([expect.stringContaining(`${anlage.name}): Bemerkung 1 (`)]);
  expect(now()).toBe('Noch einer');
});

describe('what others have done to an installation or a component stays while only a remark was changed here:', () => {
  const installations = (inObject: boolean) => {
    const { anlage } = firstInstallation(server);
    const isOther = ({ id, objekt_id }: typeof anlage) =>
      id !== anlage.id && (objekt_id === anlage.objekt_id) === inObject;
    return server.rows('vrk_anlagen').find(isOther)!;
  };

  it.each<['anlagen' | 'teile', string, () => object, string]>([
    ['anlagen', 'archived', () => ({ archiviert: 1 }), ': archiviert$'],
    [
      'anlagen',
      'moved to another object',
      () => ({ objekt_id: installations(false).objekt_id }),
      ': Objekt \\(hier .+, dort .+\\)$',
    ],
    [
      'teile',
      'moved',
      () => ({ anlage_id: installations(true).id }),
      ': Anlage \\(hier .+, dort .+\\)$',
    ],
    [
      'teile',
      'moved to another object',
      () => ({ anlage_id: installations(false).id }),
      '^Vielleicht.*: Bauteil ',
    ],
  ])('%s, %s', async (kind, _, theirs, question) => {
    const entries = theirs();
    const { anlage, teile } = firstInstallation(server);
    const [table, column, list] = {
      anlagen: ['vrk_anlagen', 'bemerkung', 'anlagen'],
      teile: ['vrk_anlagen_teile', 'spez1', 'bauteile'],
    }[kind] as ['vrk_anlagen' | 'vrk_anlagen_teile', string, string];
    const { id } = kind === 'anlagen' ? anlage : teile[0];
    const now = () => server.rows(table).find((row) => row.id === id);
    await TestBed.inject(ChangeMarks).mark(kind, id, true, [
      { sql: `UPDATE ${table} SET ${column} = 'Meine' WHERE id = ${id}`, parameters: [] },
    ]);
    await call('daUpload', { [list]: [{ ...now(), online_id: id, ...entries }] });
    await upload('anlagen', anlage.id);
    expect(asked).toEqual([expect.stringMatching(question)]);
    expect(now()).toMatchObject(entries);

    answer = 'trotzdem hochladen';
    await upload('anlagen', anlage.id);
    expect(now()).toMatchObject({ [column]: 'Meine' });
    expect(asked).toHaveLength(2);
  });
});

/** A place, here in one column and there as others have it. */
async function changeBoth(register: Kind, kind: Kind | 'teile', column: string, theirs: object) {
  const { anlage, teile } = firstInstallation(server);
  const list = { raeume: 'raume', anlagen: 'anlagen', teile: 'bauteile' }[kind];
  const { table } = PLACES[kind];
  const id = { raeume: room(), anlagen: anlage.id, teile: teile[0].id }[kind];
  const now = () => server.rows(table).find((row) => row.id === id);
  await call('daUpload', { [list]: [{ ...now(), online_id: id, ...theirs }] });
  const set = `UPDATE ${table} SET ${column} = 'Meine' WHERE id = ${id}`;
  await TestBed.inject(ChangeMarks).mark(kind, id, true, [{ sql: set, parameters: [] }]);
  return { now, send: () => upload(register, register === 'raeume' ? id : anlage.id) };
}

it.each([
  [
    'raeume',
    'raeume',
    'bezeichnung',
    { kostenstelle: '4240 Sport', barcode: 'R-1', umfang: '9.50' },
  ],
  [
    'anlagen',
    'anlagen',
    'bemerkung',
    { hersteller: 'Seiner', baujahr: 1998, jkosten: 12.5, standardbezeichnung: 3, ks: 7 },
  ],
  ['anlagen', 'anlagen', 'bemerkung', { barcode: 'A-1', printed: 1 }],
  [
    'anlagen',
    'teile',
    'spez1',
    { standardbezeichnung: 3, spez2: 'Seine', typ2: 'B 4', printed: 1 },
  ],
] as const)(
  'asks nothing about what only others have changed, and leaves it as it is there: %s, %s',
  async (register, kind, column, theirs) => {
    const { now, send } = await changeBoth(register, kind, column, theirs);
    await send();
    expect(asked).toEqual([]);
    expect(now()).toMatchObject({ ...theirs, [column]: 'Meine' });
  },
);

it('leaves what others have entered in a component though its installation was moved to another object', async () => {
  const theirs = { spez2: 'Seine', standardbezeichnung: 3 };
  const { now, send } = await changeBoth('anlagen', 'teile', 'spez1', theirs);
  const { anlage } = firstInstallation(server);
  const { id: objekt_id } = server.rows('vrk_objekte').find(({ id }) => id !== anlage.objekt_id)!;
  await call('daUpload', { anlagen: [{ ...anlage, online_id: anlage.id, objekt_id }] });
  await send();
  expect(asked).toEqual([]);
  expect(now()).toMatchObject({ ...theirs, spez1: 'Meine' });
});

it('sends a designation that was chosen here also when its first upload broke off on a full storage', async () => {
  const { id } = firstInstallation(server).anlage;
  await change('anlagen', id, 'standardbezeichnung = 3');
  await db.query({
    sql: `CREATE TEMP TRIGGER full BEFORE INSERT ON lokal_notes WHEN NEW.note LIKE 'posted %'
      BEGIN SELECT raise(FAIL, 'database or disk is full'); END`,
    parameters: [],
  });
  server.fail('daUpload', { kind: 'cutRequest' });
  await upload('anlagen', id);
  expect(there('anlagen', id).standardbezeichnung).not.toBe(3);
  await upload('anlagen', id);
  expect([there('anlagen', id).standardbezeichnung, asked]).toEqual([3, []]);
});

it('brings the same to an object that is out, and only asks about what was chosen there', async () => {
  const { anlage, teile } = firstInstallation(server);
  const { objekt_id } = anlage;
  const object = server.rows('vrk_objekte').find(({ id }) => id === objekt_id)!;
  expect(await TestBed.inject(CheckOut).checkOut([object])).toBe(true);
  const building = server.rows('vrk_raumbuch_gebaeude').find(({ id }) => id === anlage.geb_id)!;
  const own = { target_id: building.id, spez_id: 1, value: 'Meiner' };
  await insert(db, 'vrk_spezifikation_value_geb', own);
  const inObject = server.rows('vrk_raumbuch').filter((each) => each.objekt_id === objekt_id);
  const raum = inObject.find(({ geschoss }) => geschoss > 0)!;
  await sql(`UPDATE vrk_raumbuch SET bezeichnung = 'Meiner' WHERE id = ${raum.id}`);
  await sql(`UPDATE vrk_anlagen SET bemerkung = 'Meine' WHERE id = ${anlage.id}`);
  await sql(`UPDATE vrk_anlagen_teile SET spez1 = 'Meine' WHERE id = ${teile[0].id}`);
  const theirs = {
    gebaeude: [{ ...building, online_id: building.id, bezeichnung: 'Sein Bau' }],
    raume: [{ ...raum, online_id: raum.id, tech_id: 9999, kostenstelle: '4240 Sport' }],
    anlagen: [{ ...anlage, online_id: anlage.id, hersteller: 'Seiner' }],
    bauteile: [{ ...teile[0], online_id: teile[0].id, hersteller: 'Seiner' }],
  };
  for (const [list, rows] of Object.entries(theirs)) await call('daUpload', { [list]: rows });
  answer = 'trotzdem hochladen';
  await TestBed.inject(ObjectUpload).upload(objekt_id);
  expect(asked).toEqual([expect.stringMatching(/ersetzt es: Raum Meiner [^:]+: Kategorie$/)]);
  expect(there('raeume', raum.id).kostenstelle).toBe('4240 Sport');
  const names = server.rows('vrk_raumbuch_gebaeude').map(({ bezeichnung }) => bezeichnung);
  expect(names).toContain('Sein Bau');
  const part = server.rows('vrk_anlagen_teile').find(({ id }) => id === teile[0].id);
  expect([there('anlagen', anlage.id), part]).toMatchObject([
    { bemerkung: 'Meine', hersteller: 'Seiner' },
    { spez1: 'Meine', hersteller: 'Seiner' },
  ]);
});

it('does not let an open form of data collection put back an old designation', async () => {
  const { anlage } = firstInstallation(server);
  const object = server.rows('vrk_objekte').find(({ id }) => id === anlage.objekt_id)!;
  await TestBed.inject(CheckOut).checkOut([object]);
  await sql(`UPDATE vrk_anlagen SET bemerkung = 'Meine' WHERE id = ${anlage.id}`);
  const opened = (await openRecord(db, DA_ANLAGE, anlage.id))!;
  const close = TestBed.inject(Back).add({ isForm: () => true });
  await call('daUpload', {
    anlagen: [{ ...anlage, online_id: anlage.id, standardbezeichnung: 3 }],
  });
  await TestBed.inject(UnguardedRecords).leave({ anlagen: [anlage.id] }, new UploadResults());
  await storePlace(db, DA_ANLAGE, opened, async () => {});
  close();
  await TestBed.inject(ObjectUpload).upload(anlage.objekt_id!);
  expect(there('anlagen', anlage.id).standardbezeichnung).toBe(3);
});

it('does not empty a column there that an update has just brought here', async () => {
  const { anlage } = firstInstallation(server);
  await call('daUpload', { anlagen: [{ ...anlage, online_id: anlage.id, aks: 'A-7' }] });
  await db.query({ sql: "UPDATE vrk_anlagen SET aks = ''", parameters: [] });
  await change('anlagen', anlage.id, "bemerkung = 'Meine'");
  await upload('anlagen', anlage.id);
  expect([asked, there('anlagen', anlage.id)]).toMatchObject([[], { aks: 'A-7' }]);
});

const sql = (text: string) => db.query({ sql: text, parameters: [] });
const typed = { page: 'RListePage', kind: 'raeume', opened: '{}', entries: '{}', hidden_at: 1 };

it.each<[string, object, (id: number) => unknown, RegExp]>([
  ['they have chosen something, too', { tech_id: 9999 }, () => {}, /: QR-Code .*, Kategorie$/],
  [
    'a form is open, which writes it back',
    {},
    () => TestBed.inject(Back).add({ isForm: () => true }),
    /: QR-Code [^,]+, dort R-1\)$/,
  ],
  [
    'something waits for its form',
    {},
    (record_id) => insert(db, 'lokal_unfinished', { ...typed, record_id }),
    /: QR-Code [^,]+, dort R-1\)$/,
  ],
  [
    'the storage is full',
    {},
    () =>
      sql(
        "CREATE TEMP TRIGGER full BEFORE UPDATE OF barcode ON vrk_raumbuch BEGIN SELECT raise(FAIL, 'full'); END",
      ),
    /: QR-Code [^,]+, dort R-1\)$/,
  ],
])(
  'asks about what others have changed where %s, but for the cost centre',
  async (_, more, prepare, question) => {
    answer = 'trotzdem hochladen';
    const { barcode } = there('raeume', room());
    const theirs = { kostenstelle: '4240 Sport', barcode: 'R-1', ...more };
    const { now, send } = await changeBoth('raeume', 'raeume', 'bezeichnung', theirs);
    await prepare(room());
    await send();
    expect(asked).toEqual([expect.stringMatching(question)]);
    expect(now()).toMatchObject({ kostenstelle: '4240 Sport', barcode, bezeichnung: 'Meine' });
  },
);

const WHOLE = ['objekinfoherunterladen', 'getSpezDA'];
const SINGLE = 'loadRaeumeData';

it.each<[string, number, number, Fault['kind'] | undefined, string[]]>([
  ['with one answer', 3, 0, undefined, WHOLE],
  ['with one answer in a large object, too', 3, 9000, undefined, WHOLE],
  ['one by one in one that is too large', 3, 10_000, undefined, Array(3).fill(SINGLE)],
  ['one by one where it breaks', 1, 0, 'errorBefore', [WHOLE[0], SINGLE]],
  ['not one by one where they are too many', 51, 0, 'errorBefore', [WHOLE[0]]],
])('compares rooms %s', async (_, count, installations, fault, calls) => {
  const rooms = server.rows('vrk_raumbuch').filter(({ geschoss }) => geschoss > 0);
  const ids = rooms.slice(0, count).map(({ id }) => id);
  for (const id of ids) await change('raeume', id, 'umfang = 8');
  await TestBed.inject(ChangeMarks).lock();
  await enlarge(rooms[0].objekt_id, installations);
  if (fault) server.fail('objekinfoherunterladen', { kind: fault });
  const asking = vi.spyOn(TestBed.inject(Server), 'call');
  await TestBed.inject(UnguardedRecords).find({ raeume: ids }, new UploadResults());
  expect(asking.mock.calls.map(([func]) => func)).toEqual(calls);
});

/** The object has so many more installations on the device. */
async function enlarge(objekt_id: number, count: number): Promise<void> {
  const more = Array.from({ length: count }, (_, i) => ({
    id: objekt_id * 20_000 + i,
    objekt_id,
  }));
  await insert(db, 'vrk_anlagen', ...more);
}

describe('of a large object, an answer that comes too slowly is given up in its middle', () => {
  let large: Row<'vrk_raumbuch'>;

  beforeEach(async () => {
    const timeout = AbortSignal.timeout.bind(AbortSignal);
    const sooner = vi.spyOn(AbortSignal, 'timeout');
    sooner.mockImplementation((ms) => timeout(ms / 20));
    large = server.rows('vrk_raumbuch').find(({ geschoss }) => geschoss > 0)!;
    await enlarge(large.objekt_id, 1000);
    await change('raeume', large.id, "bezeichnung = 'Meins'");
    await changeElsewhere('raeume', large.id, { bezeichnung: 'Seins' });
    return () => sooner.mockRestore();
  });

  it('and its rooms are asked for one by one, while the answer about others counts', async () => {
    const small = server
      .rows('vrk_raumbuch')
      .find(({ geschoss, objekt_id }) => geschoss > 0 && objekt_id !== large.objekt_id)!;
    await change('raeume', small.id, 'umfang = 8');
    await changeElsewhere('raeume', small.id, { kostenstelle: '4240 Sport' });
    server.fail('objekinfoherunterladen', { kind: 'trickles', after: 1 });
    await TestBed.inject(RecordUpload).upload('raeume', [large.id, small.id]);
    expect(asked).toEqual([expect.stringContaining('(hier Meins, dort Seins)')]);
    expect(there('raeume', small.id)).toMatchObject({ umfang: 8, kostenstelle: '4240 Sport' });
  });

  it('and what the office has set in another large one stays', async () => {
    const both = [2, 3].map((objekt) =>
      server
        .rows('vrk_raumbuch')
        .find(({ geschoss, objekt_id }) => geschoss > 0 && objekt_id === objekt)!,
    );
    for (const { id, objekt_id } of both) {
      await enlarge(objekt_id, 1000);
      await change('raeume', id, 'umfang = 8');
      await changeElsewhere('raeume', id, { kostenstelle: '4240 Sport' });
    }
    // whichever of the two it meets
    server.fail('objekinfoherunterladen', { kind: 'trickles' });
    const ids = both.map(({ id }) => id);
    await TestBed.inject(RecordUpload).upload('raeume', ids);
    expect(ids.map((id) => there('raeume', id).kostenstelle)).toContain('4240 Sport');
  });

  it('and nobody waits for each room as well where the line is dead by then', async () => {
    server.fail('objekinfoherunterladen', { kind: 'trickles' });
    const info = TestBed.inject(ObjectInfo);
    const all = info.all.bind(info);
    vi.spyOn(info, 'all').mockImplementation((...which) => {
      server.fail('testConnection', { kind: 'cutRequest' }, Infinity);
      return all(...which);
    });
    await upload('raeume', large.id);
    expect([asked, told]).toEqual([[], [expect.stringContaining('nicht erreichbar')]]);
    expect(server.calls.map(({ call }) => call)).not.toContain(SINGLE);
  });
});

it.each(['errorBefore', 'cutRequest'] as const)(
  'asks about what it could not compare: %s',
  async (kind) => {
    const id = room();
    await change('raeume', id, "bezeichnung = 'Neu'");
    server.fail('objekinfoherunterladen', { kind });
    server.fail('loadRaeumeData', { kind });
    await upload('raeume', id);
    expect(asked).toEqual([expect.stringMatching(/^Vielleicht haben andere .*: Raum Neu .+$/)]);
  },
);

it('names what others have changed also where one of several answers breaks', async () => {
  const rooms = server.rows('vrk_raumbuch').filter(({ geschoss }) => geschoss > 0);
  const ids = rooms.slice(0, 3).map(({ id }) => id);
  for (const id of ids) {
    await change('raeume', id, "bezeichnung = 'Meins'");
    await changeElsewhere('raeume', id, { bezeichnung: 'Seins' });
  }
  server.fail('getSpezDA', { kind: 'errorBefore' });
  server.fail('loadRaeumeData', { kind: 'errorBefore' });
  await TestBed.inject(RecordUpload).upload('raeume', ids);
  const [named, unknown] = asked[0].split('Vielleicht');
  expect([named.match(/dort Seins/g), unknown.match(/Raum Meins/g)]).toEqual([
    ['dort Seins', 'dort Seins'],
    ['Raum Meins'],
  ]);
});

it('asks nothing where no answer comes at all: then nothing goes up either', async () => {
  const id = room();
  await change('raeume', id, "bezeichnung = 'Neu'");
  await TestBed.inject(ChangeMarks).lock();
  // as after the twenty seconds that it waits
  const stalled = TestBed.inject(Requests).failure('stalled');
  vi.spyOn(TestBed.inject(PlacesElsewhere), 'changedInRegister').mockRejectedValue(stalled);
  server.fail('testConnection', { kind: 'cutRequest' }, Infinity);
  await upload('raeume', id);
  expect([asked, told]).toEqual([[], [expect.stringContaining('nicht erreichbar')]]);
});

it('leaves what it could not compare here with its components, though the line is back at once', async () => {
  const { anlage, teile } = firstInstallation(server);
  await change('anlagen', anlage.id, "bemerkung = 'Meine'");
  await insert(db, 'vrk_anlagen_teile', { ...teile[0], id: A, online_id: 0, bezeichnung: 'Neu' });
  await changeElsewhere('anlagen', anlage.id, { bemerkung: 'Seine' });
  vi.spyOn(TestBed.inject(PlacesElsewhere), 'changedInRegister').mockImplementationOnce(() => {
    server.fail('testConnection', { kind: 'cutRequest' });
    return Promise.reject(TestBed.inject(Requests).failure('stalled'));
  });
  await upload('anlagen', anlage.id);
  expect(told).toEqual([
    expect.stringMatching(`^Die Einträge sind noch.* nicht erreichbar.*>Anlage ${anlage.name}$`),
  ]);
  const parts = server.rows('vrk_anlagen_teile').map(({ bezeichnung }) => bezeichnung);
  expect([there('anlagen', anlage.id).bemerkung, parts.includes('Neu')]).toEqual(['Seine', false]);

  answer = 'trotzdem hochladen';
  await upload('anlagen', anlage.id);
  expect(asked).toEqual([expect.stringContaining('(hier Meine, dort Seine)')]);
  expect(server.rows('vrk_anlagen_teile').at(-1)!.bezeichnung).toBe('Neu');
});
