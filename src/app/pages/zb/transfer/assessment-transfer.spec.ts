import { TestBed } from '@angular/core/testing';

import type { CallName } from '../../../../../server/calls';
import type { Fault } from '../../../../../server/faults';
import type { TrialServer } from '../../../../../server/server';
import { evaluationTransfer, locked } from '../../../../testing/evaluations';
import { A, addPhoto, B } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { wanted } from '../../../../testing/wanted';
import { Files } from '../../../platform/files';
import type { DbService } from '../../../services/db/db.service';
import { PLACES } from '../../../services/elements/kinds';
import { Server } from '../../../services/server/call';
import { DownloadRoad } from '../../../services/transfer/download/download-road.service';
import { CheckDeletion } from '../../../services/transfer/evaluations/check-deletion.service';
import { sentChecks } from '../../../services/transfer/evaluations/sent-checks';
import { fetchAssessments } from './assessment-delivery';
import { AssessmentUpload } from './assessment-upload.service';

let server: TrialServer;
let db: DbService;
let upload: AssessmentUpload;
let asked: string[];
let told: string[];

beforeEach(async () => {
  ({ server, db, asked, told } = await evaluationTransfer());
  upload = TestBed.inject(AssessmentUpload);
});
afterEach(() => server.close());

const sql = async (text: string) =>
  (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;
const assessments = (name: string) =>
  server.rows('vrk_zustandsbewertung').filter(({ zb_bezeichnung }) => zb_bezeichnung === name);
const download = (...ids: number[]) =>
  TestBed.inject(DownloadRoad).take('zb', wanted(ids), (_, take) =>
    fetchAssessments(TestBed.inject(Server), ids, take),
  );

const TABLES = [
  'vrk_zustandsbewertung',
  'vrk_zustandsbewertung_detail',
  'vrk_zustandsbewertung_questions',
  'vrk_spezifikation_value_zb',
  'vrk_massnahmen',
  'vrk_spezifikation_value_mn',
  'vrk_mangel',
  'vrk_mangel_spez',
  'bilder_protokoll',
] as const;
/** The tables in which something is left of assessments. */
async function left(): Promise<string[]> {
  const counts = await Promise.all(TABLES.map((table) => sql(`SELECT 1 FROM ${table}`)));
  return TABLES.filter((_, i) => counts[i].length);
}

describe('one from the server', () => {
  let zb_id: number;
  let defects: number[];
  beforeEach(() => {
    [{ zb_id }] = assessments('Räume Rathaus');
    const found = server.rows('vrk_mangel').filter((defect) => defect.zb_id === zb_id);
    defects = found.map(({ id }) => id);
  });
  const found = () => [`zb ${zb_id}`, ...defects.map((id) => `mgl ${id}`)];

  it('comes with whole defects, goes back with the changed one alone, and is free for others then', async () => {
    // the next ones that are made here get the ids after these
    await insert(db, 'vrk_massnahmen', { id: A, mn_art: 'Standart' });
    const before = server.rows('vrk_mangel');
    const answers = () =>
      server
        .rows('vrk_zustandsbewertung_questions')
        .map((row) => [row.zb_id, row.zbd_id, row.quest_id, row.jein, row.punkte].join())
        .sort();
    const answered = answers();
    expect(await download(zb_id)).toBe(true);
    expect([told, locked(server).sort()]).toEqual([[], found().sort()]);
    const here = await sql('SELECT id, online_id FROM vrk_mangel ORDER BY id');
    expect(here.map(({ online_id }) => online_id)).toEqual(defects);
    const first = here[0]['id'] as number;
    expect(await sql('SELECT id, aid FROM vrk_massnahmen')).toEqual([
      { id: A, aid: 0 },
      { id: A + 1, aid: zb_id },
      { id: A + 2, aid: zb_id },
    ]);
    expect(await sql('SELECT 1 FROM vrk_zustandsbewertung_questions WHERE NOT tech_id')).toEqual(
      [],
    );

    const photos = () => TestBed.inject(Files).list(`Tarvo/zbmglbilder/z${first}`);
    expect(await photos()).toHaveLength(1);

    await sql('DELETE FROM vrk_massnahmen WHERE aid = 0');
    // whoever keeps what is here keeps it for the upload
    await addPhoto(db, TestBed.inject(Files), 'zbmglbilder', first, { objekt_id: zb_id });
    await download(zb_id);
    expect(asked).toEqual([expect.stringMatching(/Räume Rathaus$/)]);
    const calls = vi.spyOn(TestBed.inject(Server), 'call');
    await upload.upload([zb_id]);
    expect(told).toEqual(['1 Eintrag ist hochgeladen.']);
    expect([locked(server), await left(), await photos()]).toEqual([[], [], []]);
    const sent = calls.mock.calls.filter(([func]) => func === 'uploadmst');
    expect(sent.map(([, , options]) => options?.body)).toEqual([
      expect.objectContaining({ mgl: [expect.objectContaining({ id: first })] }),
    ]);
    const kept = ({ change: _, ...defect }: (typeof before)[number]) => defect;
    expect(server.rows('vrk_mangel').map(kept)).toEqual(before.map(kept));
    expect(server.photos()).toHaveLength(1);
    expect(answers()).toEqual(answered);
  });

  it('keeps the fields that never come along, beside one that was made here', async () => {
    const values = () => server.rows('vrk_spezifikation_value_zb');
    const before = values().filter(({ target_id }) => target_id === zb_id);
    await download(zb_id);
    await insert(db, 'vrk_zustandsbewertung', { zb_id: A, objekt_id: 1, zb_bezeichnung: 'Neu' });
    await insert(db, 'vrk_spezifikation_value_zb', {
      target_id: A,
      spez_id: 33,
      value: 'Übergabe',
    });
    await upload.upload([zb_id, A]);
    expect(told).toEqual(['2 Einträge sind hochgeladen.']);
    expect(values().filter(({ target_id }) => target_id === zb_id)).toEqual(before);
    expect(before.length).toBeGreaterThan(0);
    expect(values().at(-1)).toMatchObject({
      target_id: assessments('Neu')[0].zb_id,
      value: 'Übergabe',
    });
  });

  it('keeps what was changed here, also a defect that came without it', async () => {
    await insert(db, 'vrk_mangel', { id: A, online_id: defects[0], zb_id, bezeichnung: 'hier' });
    await download(zb_id);
    await sql("UPDATE vrk_zustandsbewertung_questions SET bemerkung = 'hier'");
    await sql("UPDATE vrk_massnahmen SET beschreibung = 'hier'");
    await download(zb_id);
    const texts = `SELECT DISTINCT bemerkung AS text FROM vrk_zustandsbewertung_questions
      UNION ALL SELECT beschreibung FROM vrk_massnahmen
      UNION ALL SELECT bezeichnung FROM vrk_mangel WHERE id = ${A}`;
    expect((await sql(texts)).map(({ text }) => text)).toEqual(['hier', 'hier', 'hier', 'hier']);
    expect([told, locked(server).sort()]).toEqual([[], found().sort()]);
  });

  it('comes without defects where the reply has none', async () => {
    server.fail('downloadZB', { kind: 'lacks', part: 'mangel' });
    expect(await download(zb_id)).toBe(true);
    expect([told, locked(server)]).toEqual([[], [`zb ${zb_id}`]]);
    expect(await left()).not.toContain('vrk_mangel');
  });

  it('tells of a room that a colleague has made since this device got its places', async () => {
    const rooms = server.rows('vrk_zustandsbewertung_detail').filter((row) => row.zb_id === zb_id);
    await sql(`DELETE FROM vrk_raumbuch WHERE id = ${rooms[0].raum_id}`);
    expect(await download(zb_id)).toBe(true);
    expect(told).toEqual([expect.stringContaining('Räume, Anlagen oder Fragen (1)')]);
  });
});

const KINDS = { raum: PLACES.raeume, anlage: PLACES.anlagen };
type Typ = keyof typeof KINDS;
/** The rooms or installations of the server. */
const places = (typ: Typ) => {
  const { table, name } = KINDS[typ];
  const rows = server.rows(table) as unknown as Record<string, unknown>[];
  return rows
    .filter(({ geschoss }) => geschoss !== 0)
    .map((row) => ({ row, id: row['id'] as number, name: row[name] }));
};

describe('one that was made here', () => {
  /** Two elements of the server in the same object. */
  let known: { id: number; name: unknown }[];

  /**
   * It has three elements: one that was made within it, with answers, a measure and a defect, one that
   * was opened only, and one that never was. The first and the last have a photo of their own.
   */
  async function make(typ: Typ): Promise<void> {
    const [first, ...others] = places(typ);
    const objekt_id = first.row['objekt_id'] as number;
    known = [first, others.find(({ row }) => row['objekt_id'] === objekt_id)!];
    const { table, name } = KINDS[typ];
    const made = { id: A, online_id: 0, in_bearbeitung: 1, [name]: 'Neu' };
    await insert(db, table, { ...first.row, ...made });

    await insert(db, 'vrk_zustandsbewertung', {
      zb_id: A,
      zb_bezeichnung: 'Rundgang',
      zb_typ: typ,
      objekt_id,
      elemente: JSON.stringify([A, ...known.map(({ id }) => id)].map(String)),
    });
    const spez = server.rows('vrk_spezifikationen');
    const { id: spez_id } = spez.find(({ speztyp }) => speztyp === 'zustandsbewertung')!;
    await insert(db, 'vrk_spezifikation_value_zb', { target_id: A, spez_id, value: 'Abnahme' });
    const at = { objekt_id, [`${typ}_id`]: A };
    await insert(
      db,
      'vrk_zustandsbewertung_detail',
      { zb_id: A, ...at, zbd_id: A },
      { zb_id: A, objekt_id, [`${typ}_id`]: first.id, zbd_id: B },
    );
    const answer = { zb_id: A, zbd_id: A, ...at, jein: '', punkte: -1 };
    await insert(
      db,
      'vrk_zustandsbewertung_questions',
      { ...answer, quest_id: 1, punkte: 0 },
      { ...answer, quest_id: 2, hide: 1 },
      { ...answer, quest_id: 3, bemerkung: 'verschlossen' },
      { ...answer, quest_id: 4 },
    );
    const measure = { ...at, aid: A, mn_art: 'zb', quest_id: 4, beschreibung: 'Tun' };
    await insert(db, 'vrk_massnahmen', { ...measure, id: A });
    await insert(db, 'vrk_mangel', { ...at, id: A, zb_id: A, bezeichnung: 'Loch' });
    const files = TestBed.inject(Files);
    for (const tp of ['zbmnbilder', 'zbmglbilder'] as const) await addPhoto(db, files, tp, A);
    if (typ === 'raum') return;
    await addPhoto(db, files, 'anlagen', A, { objekt_id });
    const { id } = known[1];
    await addPhoto(db, files, 'anlagen', id, { objekt_id, onlineid: id });
  }

  /** What the server has of it, each time it came. */
  const onServer = (typ: Typ) => {
    const names = new Map(places(typ).map(({ id, name }) => [id, name]));
    const nameOf = (row: object) => names.get((row as Record<string, number>)[`${typ}_id`]);
    return assessments('Rundgang').map(({ zb_id }) => {
      const of = <Row extends { zb_id: number }>(rows: Row[]) =>
        rows.filter((row) => row.zb_id === zb_id);
      const measures = server.rows('vrk_massnahmen').filter(({ mn_art }) => mn_art === 'zb');
      const values = server.rows('vrk_spezifikation_value_zb');
      return {
        elements: of(server.rows('vrk_zustandsbewertung_detail')).map(nameOf),
        answers: of(server.rows('vrk_zustandsbewertung_questions')).map(({ quest_id }) => quest_id),
        measures: measures.filter(({ aid }) => aid === zb_id).map(nameOf),
        defects: of(server.rows('vrk_mangel')).map(nameOf),
        values: values.filter(({ target_id }) => target_id === zb_id).map(({ value }) => value),
      };
    });
  };
  const whole = () => ({
    elements: ['Neu', ...known.map(({ name }) => name)],
    answers: [1, 2, 3],
    measures: ['Neu'],
    defects: ['Neu'],
    values: ['Abnahme'],
  });

  it.each<Typ>(['raum', 'anlage'])('goes up and comes back with each %s', async (typ) => {
    await make(typ);
    await upload.upload([A]);
    expect(asked).toEqual(['Möchten Sie die Zustandsbewertung hochladen?']);
    expect(told).toEqual(['1 Eintrag ist hochgeladen.']);
    expect([onServer(typ), await left()]).toEqual([[whole()], []]);

    const [{ zb_id }] = assessments('Rundgang');
    const found = server.photos().filter(({ kette }) => kette.startsWith('zb'));
    expect(found.map(({ kette }) => kette.split('_')[3])).toEqual([`${zb_id}`, `${zb_id}`]);
    const created = places(typ).find(({ name }) => name === 'Neu')!.id;
    const ofPlaces = server.photos().filter(({ kette }) => kette.startsWith('anlagen'));
    expect(ofPlaces.map(({ kette }) => Number(kette.split('_')[2]))).toEqual(
      typ === 'anlage' ? [created, known[1].id] : [],
    );

    await download(zb_id);
    const ids = [created, ...known.map(({ id }) => id)];
    const [row] = await sql('SELECT zb_id, elemente FROM vrk_zustandsbewertung');
    expect([row['zb_id'], JSON.parse(row['elemente'] as string)]).toEqual([zb_id, ids.map(String)]);
    expect((await sql('SELECT 1 FROM vrk_zustandsbewertung_detail')).length).toBe(3);
    // a question with nothing but a measure has begun its category, and still has
    const answers = await sql('SELECT * FROM vrk_zustandsbewertung_questions ORDER BY quest_id');
    expect(answers.map(({ quest_id }) => quest_id)).toEqual([1, 2, 3, 4]);
    const blank = { [`${typ}_id`]: created, zbd_id: answers[0]['zbd_id'], punkte: -1, jein: '' };
    expect(answers[3]).toMatchObject(blank);
  });

  it.each<[string, CallName, Fault]>([
    ['the line breaks before its measure', 'uploadmn', { kind: 'cutRequest' }],
    ['its defect is not confirmed', 'uploadmst', { kind: 'skips', id: A }],
  ])('is there once, though %s, and the rest follows', async (_, call, fault) => {
    await make('anlage');
    server.fail(call, fault);
    await upload.upload([A]);
    expect(await sentChecks(db, 'zustandsbewertung')).toEqual(new Set([A]));
    expect(told).toEqual([
      expect.stringMatching(/Schon auf dem Server.*: Zustandsbewertung Rundgang$/),
    ]);
    await upload.upload([A]);
    expect(told[1]).toBe('1 Eintrag ist hochgeladen.');
    expect([onServer('anlage'), await left()]).toEqual([[whole()], []]);
    expect(server.photos()).toHaveLength(4);
  });

  it('waits while the server refuses a room that was never opened', async () => {
    await make('raum');
    await sql(`DELETE FROM vrk_zustandsbewertung_detail WHERE raum_id = ${A}`);
    await sql('DELETE FROM vrk_zustandsbewertung_questions');
    server.fail('daUpload', { kind: 'skips', id: A }, 9);
    await upload.upload([A]);
    expect(told).toEqual([expect.stringMatching(/Der Ort .*: Zustandsbewertung Rundgang<br>In/)]);
    expect(onServer('raum')).toEqual([]);
  });

  it('stays with the others while its object is out for data collection, and is named', async () => {
    await make('raum');
    await sql('UPDATE vrk_objekte SET in_bearbeitung = 1');
    await upload.upload([A]);
    expect(told).toEqual([expect.stringMatching(/ein Objekt in Bearbeitung.*<br><br>Rundgang$/)]);
    expect([asked, onServer('raum')]).toEqual([[], []]);
  });

  it('leaves its photos for later when the release is refused, and says so', async () => {
    await make('anlage');
    server.fail('setAppNull', { kind: 'errorBefore' }, 2);
    await upload.upload([A]);
    expect(told).toEqual([
      expect.stringMatching(/Entsperrung der Zustandsbewertungen: Interner Fehler/),
    ]);
    expect([onServer('anlage'), await left()]).toEqual([[whole()], ['bilder_protokoll']]);
    expect(await sql('SELECT 1 FROM bilder_protokoll WHERE tosend = 1')).toHaveLength(4);
  });

  it('is deleted with all that hangs on it; photos of known installations can go up then', async () => {
    await make('anlage');
    await insert(db, 'vrk_mangel', { id: B, zb_id: 7 });
    await TestBed.inject(CheckDeletion).delZB([A]);
    expect(await left()).toEqual(['vrk_mangel', 'bilder_protokoll']);
    expect(await sql('SELECT tp, lokalid, tosend FROM bilder_protokoll ORDER BY lokalid')).toEqual([
      { tp: 'anlagen', lokalid: known[1].id, tosend: 1 },
      { tp: 'anlagen', lokalid: A, tosend: 0 },
    ]);
    const files = TestBed.inject(Files);
    const folders = ['zbmnbilder', 'zbmglbilder'].map((folder) => files.list(`Tarvo/${folder}`));
    expect((await Promise.all(folders)).flat()).toEqual([]);
  });
});
