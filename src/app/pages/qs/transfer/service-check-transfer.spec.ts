import { TestBed } from '@angular/core/testing';
import type { MockInstance } from 'vitest';

import type { CallName } from '../../../../../server/calls';
import type { Fault } from '../../../../../server/faults';
import type { TrialServer } from '../../../../../server/server';
import { firstInstallation } from '../../../../testing/downloaded';
import { evaluationTransfer, locked } from '../../../../testing/evaluations';
import { A, addPhoto, B } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { DialogService } from '../../../components/dialog/dialog.service';
import { Files } from '../../../platform/files';
import type { DbService } from '../../../services/db/db.service';
import type { TableName } from '../../../services/db/schema';
import { readCheck, saveProgress } from '../../../services/evaluation/categories/category-check';
import { CHECKS } from '../../../services/evaluation/checks/checks';
import { Prompts } from '../../../services/screen/prompts.service';
import { Server } from '../../../services/server/call';
import { DownloadRoad } from '../../../services/transfer/download/download-road.service';
import { CheckDeletion } from '../../../services/transfer/evaluations/check-deletion.service';
import { sentChecks } from '../../../services/transfer/evaluations/sent-checks';
import { ModuleUpload } from '../../../services/transfer/modules/module-upload.service';
import { generalEvaluation } from '../qs-asking';
import { loadQS } from '../qs-check';
import { fetchServiceChecks } from './service-check-delivery';
import { ServiceCheckUpload } from './service-check-upload.service';

const SIGNATURE = 'data:image/png;base64,AA==';

let server: TrialServer;
let db: DbService;
let upload: ServiceCheckUpload;
let asked: string[];
let told: string[];
let tick: MockInstance<Prompts['tick']>;

beforeEach(async () => {
  ({ server, db, asked, told } = await evaluationTransfer());
  upload = TestBed.inject(ServiceCheckUpload);
  tick = vi.spyOn(TestBed.inject(Prompts), 'tick').mockResolvedValue([]);
  const dialogs = TestBed.inject(DialogService);
  vi.spyOn(dialogs, 'openPopover').mockResolvedValue({ signatureImage: SIGNATURE });
});
afterEach(() => server.close());

const sql = async (text: string) =>
  (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;
const packageId = (name: string) =>
  server.rows('vrk_pakete').find((each) => each.name === name)!.id;
const checkNamed = (name: string) => server.rows('vrk_audits').find((each) => each.name === name)!;
const reports = () => server.calls.filter(({ call }) => call === 'generateQSAuswEmail').length;
const download = (...ids: number[]) =>
  TestBed.inject(DownloadRoad).go(
    (take) => fetchServiceChecks(TestBed.inject(Server), ids, take),
    ids.length,
  );

const TABLES: readonly TableName[] = [
  'vrk_pakete',
  'vrk_audits',
  ...CHECKS.servicecheck.below.map(({ table }) => table),
  'vrk_massnahmen',
  'vrk_spezifikation_value_mn',
  'vrk_mangel',
  'bilder_protokoll',
];
const counts = async () => {
  const rows = await Promise.all(TABLES.map((table) => sql(`SELECT 1 FROM ${table}`)));
  return Object.fromEntries(TABLES.map((table, i) => [table, rows[i].length]));
};
/** The tables in which something is left of checks. */
const left = async () => {
  const found = await counts();
  return TABLES.filter((table) => found[table]);
};

describe('a package', () => {
  const TOWN = 'Jahresprüfung Rathaus';

  it('comes with all that is in it, whatever ids its answers have, and is locked', async () => {
    const check = checkNamed('Unterhaltsreinigung Rathaus').id;
    const [{ id: taken }] = server.rows('vrk_audit_questions').filter((a) => a.auditid === check);
    await insert(db, 'vrk_audits', { id: A, name: 'Hier angelegt' });
    await insert(db, 'vrk_audit_questions', { id: taken, auditid: A, questid: 1, punkte: 3 });
    await insert(db, 'vrk_massnahmen_katalog', { id: 99999, cat_id: 1, text: 'veraltet' });
    expect(await download(packageId(TOWN))).toBe(true);

    const glass = checkNamed('Glasreinigung Rathaus').id;
    expect([told, locked(server)]).toEqual([[], [`qs ${check}`, `qs ${glass}`]]);
    expect(
      await sql(`SELECT auditid, punkte FROM vrk_audit_questions WHERE id = ${taken}`),
    ).toEqual([{ auditid: A, punkte: 3 }]);
    for (const { table, check: column } of CHECKS.servicecheck.below) {
      const of = (row: object) => (row as Record<string, unknown>)[column] === check;
      // nobody has answered what comes as null
      const answer = ({ jein, punkte }: Record<string, unknown>) => `${table} ${jein} ${punkte}`;
      const here = await sql(`SELECT * FROM ${table}`);
      const there = server.rows(table) as unknown as typeof here;
      expect(here.filter(of).map(answer)).toEqual(there.filter(of).map(answer));
    }
    const components = await sql('SELECT * FROM vrk_betrieb_questions WHERE teil_id > 0');
    expect(components.length).toBeGreaterThan(0);
    const catalogue = await sql('SELECT id, text FROM vrk_massnahmen_katalog');
    expect(catalogue).toEqual(
      server.rows('vrk_massnahmen_katalog').map(({ id, text }) => ({ id, text })),
    );
    expect(await sql('SELECT count(*) AS n FROM vrk_massnahmen WHERE id >= 1000000')).toEqual([
      { n: 5 },
    ]);
  });

  it('comes back with the same progress, whatever is hidden or not relevant', async () => {
    const { id } = checkNamed('Glasreinigung Rathaus');
    await download(packageId(TOWN));
    const check = generalEvaluation((await loadQS(db, id))!, false);
    const { fragen } = await readCheck(db, check);
    const marks = fragen.map((frage) => ({ auditid: id, questid: frage.id, nichtrelevant: 1 }));
    await sql(`DELETE FROM vrk_audit_questions WHERE auditid = ${id}`);
    await insert(db, 'vrk_audit_questions', ...marks.map((mark) => ({ ...mark, punkte: -1 })));
    await sql(`UPDATE vrk_audits SET quest_hide = '["${fragen[0].id}"]' WHERE id = ${id}`);
    await saveProgress(db, check, (await readCheck(db, check)).nodes);
    const progress = () => sql(`SELECT cta, total FROM vrk_audits WHERE id = ${id}`);
    expect(await progress()).toEqual([{ cta: 0, total: 0 }]);

    await upload.upload([id], false);
    await download(packageId(TOWN));
    expect(await progress()).toEqual([{ cta: 0, total: 0 }]);
  });

  it('comes back for the check that has gone up, and leaves the other one as it is', async () => {
    const [sent, stays] = ['Unterhaltsreinigung Rathaus', 'Glasreinigung Rathaus'].map(
      (name) => checkNamed(name).id,
    );
    await download(packageId(TOWN));
    const before = await counts();
    await sql(`UPDATE vrk_audits SET quest_hide = '[7]' WHERE id = ${stays}`);
    await upload.upload([sent], true);
    expect([asked[0], told, locked(server)]).toEqual([
      expect.stringMatching(/^Es wurden nicht alle Fragen/),
      ['1 Eintrag ist hochgeladen.'],
      [`qs ${stays}`],
    ]);
    expect(await sql('SELECT id, name FROM vrk_pakete')).toEqual([
      { id: packageId(TOWN), name: TOWN },
    ]);

    await download(packageId(TOWN));
    expect(await counts()).toEqual(before);
    const kept = await sql(`SELECT quest_hide FROM vrk_audits WHERE id = ${stays}`);
    expect([asked.at(-1), kept]).toEqual([
      expect.stringMatching(/Fotos: Glasreinigung Rathaus$/),
      [{ quest_hide: '[7]' }],
    ]);
  });

  it('is stored whole or not at all, and the old catalogue stays with it', async () => {
    await insert(db, 'vrk_massnahmen_katalog', { id: 99999, cat_id: 1, text: 'alt' });
    await sql(`CREATE TRIGGER full BEFORE INSERT ON vrk_massnahmen
      BEGIN SELECT RAISE(ABORT, 'voll'); END`);
    expect(await download(packageId(TOWN))).toBe(false);
    expect([await left(), told]).toEqual([[], [expect.stringContaining('voll')]]);
    await vi.waitFor(() => expect(locked(server)).toEqual([]));
    expect(await sql('SELECT text FROM vrk_massnahmen_katalog')).toEqual([{ text: 'alt' }]);
    await sql('DROP TRIGGER full');
    expect(await download(packageId(TOWN))).toBe(true);
  });

  it('stays away when it could not be locked', async () => {
    server.fail('set_paketoffline', { kind: 'errorBefore' });
    expect(await download(packageId(TOWN))).toBe(false);
    expect([await left(), told]).toEqual([[], [expect.stringContaining('Interner Fehler')]]);
  });
});

/** All its parts have the same number as the check itself, and each of them has a measure and a photo. */
describe('a check that was made here', () => {
  beforeEach(async () => {
    const { objekt_id, id: raum_id } = server.rows('vrk_raumbuch').find((r) => r.geschoss > 0)!;
    const { anlage, teile } = firstInstallation(server);
    const [anlage_id, teil_id] = [anlage.id, teile[0].id];
    const { cat_last, quest_last, atemp } = checkNamed('Unterhaltsreinigung Rathaus');
    const lists = {
      cat_last,
      quest_last,
      quest_first: quest_last,
      quest_hide: '[]',
      dupname: '[]',
    };
    await insert(db, 'vrk_pakete', { id: A, name: 'Rundgang', objekt_id, qs: `${A}` });
    await insert(db, 'vrk_audits', {
      ...{ ...lists, id: A, name: 'Rundgang', objekt_id, pakete_id: A, atemp },
      ...{ variant: '2', rb: 1, bb: 2 },
    });
    const general = { auditid: A, jein: '' };
    await insert(
      db,
      'vrk_audit_questions',
      { ...general, questid: 1, punkte: 2 },
      { ...general, questid: 2, punkte: -1, bemerkung: 'verschlossen' },
      { ...general, questid: 3, punkte: 4, nichtrelevant: 1 },
      { ...general, questid: 4, punkte: -1 },
    );
    const stufe = 30101;
    const duplicate = { id: A, aid: A, ref: stufe, name: 'Nacht', quest_last: '[]', app: 1 };
    await insert(db, 'vrk_audit_questions_dup_cat', duplicate);
    const answer = { aid: A, punkte: 1, jein: '' };
    await insert(db, 'vrk_audit_questions_dup', { ...answer, qid: 1, kid: stufe, komponente: A });
    const rating = { id: A, audit_id: A, objekt_id };
    await insert(db, 'vrk_raumbuch_bewertung', rating);
    await insert(db, 'vrk_anlagen_bewertungen', rating);
    const rated = { aid: A, bewertung_id: A };
    await insert(db, 'vrk_raum_reinigung', { ...rated, raum_id, bemerkung: 'nass' });
    await insert(db, 'vrk_reinigung_questions', { ...answer, ...rated, raum_id, questid: 5 });
    for (const element of [{ anlage_id }, { teil_id }]) {
      await insert(db, 'vrk_anlagen_teile_betrieb', { ...rated, ...element });
      await insert(db, 'vrk_betrieb_questions', { ...answer, ...rated, ...element, questid: 6 });
    }

    const found = { aid: A, objekt_id, stufe_dup: -1 };
    await insert(
      db,
      'vrk_massnahmen',
      { ...found, id: A, mn_art: 'ServiceCheck', stufe, stufe_dup: A, beschreibung: 'Nacht' },
      { ...found, id: B, mn_art: 'Reinigung', bewertung_id: A, raum_id, beschreibung: 'Raum' },
      { ...found, id: B + 1, mn_art: 'Anlagen', bewertung_id: A, teil_id, beschreibung: 'Teil' },
    );
    await insert(db, 'vrk_mangel', { id: A, objekt_id, qs_id: A, bezeichnung: 'Riss' });
    const files = TestBed.inject(Files);
    await addPhoto(db, files, 'mnbilder', B, { objekt_id: A });
    await addPhoto(db, files, 'mglbilder', A, { objekt_id });
    const ofQuestion = { objekt_id: A, onlineid: A };
    const photo = (tp: string, id: number, more: object) =>
      addPhoto(db, files, tp as never, id, { ...ofQuestion, ...more });
    await photo('fragenbilder', 1, { onlineid: -1 });
    await photo('fragenbilder', 2, {});
    await photo('fragenbilderrb', 5, { itemid: raum_id });
    await photo('fragenbilderbb', 6, { itemid: teil_id });
  });

  /** What the server has of it, each time it came, by names in place of its ids. */
  const onServer = () =>
    server
      .rows('vrk_audits')
      .filter(({ name }) => name === 'Rundgang')
      .map(({ id }) => {
        const of = <T extends TableName>(table: T, column: string) =>
          server.rows(table).filter((row) => (row as Record<string, unknown>)[column] === id);
        const [[night], [rooms], [plant]] = [
          of('vrk_audit_questions_dup_cat', 'aid'),
          of('vrk_raumbuch_bewertung', 'audit_id'),
          of('vrk_anlagen_bewertungen', 'audit_id'),
        ];
        const part = { [night.id]: 'Nacht', [rooms.id]: 'Raum', [plant.id]: 'Teil' };
        return {
          answers: of('vrk_audit_questions', 'auditid').map((row) => [row.questid, row.punkte]),
          remarks: of('vrk_raum_reinigung', 'aid').map(({ bemerkung }) => bemerkung),
          plant: of('vrk_betrieb_questions', 'aid').length,
          // each stands on the part that it is named for
          measures: of('vrk_massnahmen', 'aid').filter(
            (row) => part[row.bewertung_id || row.stufe_dup] === row.beschreibung,
          ).length,
          defects: of('vrk_mangel', 'qs_id').length,
          photos: server
            .photos()
            .map(({ kette }) => {
              const [tp, , onlineid, check] = kette.split('_');
              return [tp, part[Number(onlineid)], Number(check) === id].filter(Boolean).join(' ');
            })
            .sort(),
        };
      });
  const WHOLE = {
    answers: [
      [1, 2],
      [2, -1],
      [3, -1],
    ],
    remarks: ['nass'],
    plant: 2,
    measures: 3,
    defects: 1,
    photos: [
      'fragenbilder Nacht true',
      'fragenbilder true',
      'fragenbilderbb Teil true',
      'fragenbilderrb Raum true',
      'mglbilder',
      'mnbilder true',
    ],
  };

  it('goes up with all that hangs on it and one signature, and the report is asked for', async () => {
    await upload.upload([A], false);
    expect(asked).toEqual([
      'Möchten Sie die Qualitätssicherung hochladen?',
      'Möchten Sie eine Unterschrift hinzufügen?',
    ]);
    expect(told).toEqual(['1 Eintrag ist hochgeladen.']);
    expect([onServer(), await left()]).toEqual([[WHOLE], []]);
    await vi.waitFor(() => expect(reports()).toBe(1));
    expect(server.rows('server_signatures' as never)).toMatchObject([{ image: SIGNATURE }]);
  });

  it.each<[string, CallName, Fault]>([
    ['the line breaks before its measures', 'uploadmn', { kind: 'cutRequest' }],
    ['a measure is not confirmed', 'uploadmn', { kind: 'skips', id: B }],
    ['its defect is refused', 'uploadmst', { kind: 'errorBefore' }],
  ])('is there once, though %s, and the rest follows', async (_, call, fault) => {
    server.fail(call, fault);
    await upload.upload([A], false);
    expect([await sentChecks(db, 'servicecheck'), reports()]).toEqual([new Set([A]), 0]);
    expect(told).toEqual([
      expect.stringMatching(/Schon auf dem Server.*: Qualitätssicherung Rundgang$/),
    ]);

    asked.length = told.length = 0;
    await upload.upload([A], false);
    expect(told).toEqual(['1 Eintrag ist hochgeladen.']);
    // the server has it by now
    expect(asked.join()).not.toContain('Unterschrift');
    expect([onServer(), await left()]).toEqual([[WHOLE], []]);
    await vi.waitFor(() => expect(reports()).toBe(1));
  });

  it('stays with all of it when the reply names only its parts', async () => {
    const before = await counts();
    server.fail('uploadqs', { kind: 'omits', id: A, typ: 'qs' });
    await upload.upload([A], false);
    expect(told).toEqual([
      expect.stringMatching(/noch auf dem Gerät.*Qualitätssicherung Rundgang/),
    ]);
    expect([await counts(), reports(), locked(server)]).toEqual([before, 0, []]);
    expect(tick.mock.lastCall![2]).toEqual([
      'Qualitätssicherung Rundgang (Antworten: 7, Fotos: 5, Maßnahmen: 3)',
    ]);
    expect(await sql('SELECT DISTINCT stufe_dup, bewertung_id FROM vrk_massnahmen')).toEqual([
      { stufe_dup: A, bewertung_id: 0 },
      { stufe_dup: -1, bewertung_id: A },
    ]);
  });

  it('goes when the reply names nothing and the user wants that, but for its defect', async () => {
    server.fail('uploadqs', { kind: 'omits' });
    tick.mockResolvedValue([0]);
    await upload.upload([A], false);
    expect([await left(), await sql('SELECT tp FROM bilder_protokoll')]).toEqual([
      ['vrk_mangel', 'bilder_protokoll'],
      [{ tp: 'mglbilder' }],
    ]);
    expect(await TestBed.inject(ModuleUpload).send('mangel', [A])).toHaveLength(1);
  });

  it('is signed once for as long as it stays the same, though the first try fails', async () => {
    const signings = async () => {
      asked.length = 0;
      await upload.upload([A], false);
      return asked.filter((text) => text.includes('Unterschrift')).length;
    };
    server.fail('uploadqs', { kind: 'errorBefore' }, 3);
    expect([await signings(), await signings()]).toEqual([1, 0]);
    await sql(`UPDATE vrk_audit_questions SET punkte = 1 WHERE questid = 1`);
    expect([await signings(), await signings(), told.at(-1)]).toEqual([
      1,
      0,
      '1 Eintrag ist hochgeladen.',
    ]);
    expect(server.rows('server_signatures' as never)).toMatchObject([{ image: SIGNATURE }]);
    expect(await sql('SELECT note FROM lokal_notes')).toEqual([]);
  });

  it('has gone up though its release fails, but no photo and no report; that one fails is told', async () => {
    server.fail('setAppNull', { kind: 'errorBefore' }, 2);
    await upload.upload([A], false);
    expect(told).toEqual([expect.stringMatching(/Entsperrung der Qualitätssicherungen: /)]);
    expect([await left(), server.photos(), reports()]).toEqual([['bilder_protokoll'], [], 0]);
    told.length = 0;
    server.fail('generateQSAuswEmail', { kind: 'errorBefore' });
    await upload.pictures();
    expect(told).toEqual([expect.stringMatching(/^Der Bericht .* nicht angefordert werden: /)]);
  });

  it('is deleted with its package and all that hangs on it', async () => {
    await insert(db, 'vrk_massnahmen', { id: 5, aid: A, mn_art: 'QuickCheck' });
    await TestBed.inject(CheckDeletion).delQS([A]);
    expect(await left()).toEqual(['vrk_massnahmen']);
    const files = TestBed.inject(Files);
    const folders = ['mnbilder/m1000001', 'mglbilder/m1000000'];
    const there = await Promise.all(folders.map((folder) => files.list(`Tarvo/${folder}`)));
    expect(there.flat()).toEqual([]);
  });
});
