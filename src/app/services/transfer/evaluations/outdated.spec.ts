import { TestBed } from '@angular/core/testing';

import type { CallName } from '../../../../../server/calls';
import type { Fault } from '../../../../../server/faults';
import type { TrialServer } from '../../../../../server/server';
import { answering } from '../../../../testing/answers';
import { evaluationTransfer, locked } from '../../../../testing/evaluations';
import { A, addPhoto } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { wanted } from '../../../../testing/wanted';
import { fetchActivities } from '../../../pages/akt/transfer/akt-delivery';
import { AktUpload } from '../../../pages/akt/transfer/akt-upload.service';
import { loadActivities } from '../../../pages/akt/akt-items';
import { quickCheckRequest } from '../../../pages/qc/transfer/quick-check-request';
import { serviceCheckRequest } from '../../../pages/qs/transfer/service-check-request';
import { fetchAssessments } from '../../../pages/zb/transfer/assessment-delivery';
import { assessmentRequest } from '../../../pages/zb/transfer/assessment-request';
import { AssessmentUpload } from '../../../pages/zb/transfer/assessment-upload.service';
import { Files } from '../../../platform/files';
import type { Db, DbService } from '../../db/db.service';
import { type CheckRecord, CHECKS } from '../../evaluation/checks/checks';
import { UpdateRun } from '../../places/sync/update-run.service';
import { Server } from '../../server/call';
import { DownloadRoad } from '../download/download-road.service';

/** Each with what it is found by, the activity or its own name, and its call. */
const KINDS = {
  quickcheck: ['Sauberkeit Klassenräume', 'uploadQC', quickCheckRequest],
  servicecheck: ['Reinigungsfirma prüfen', 'uploadqs', serviceCheckRequest],
  zustandsbewertung: ['Räume Rathaus', 'uploadZB', assessmentRequest],
} as const;

let server: TrialServer;
let db: DbService;
let told: string[];
beforeEach(async () => ({ server, db, told } = await evaluationTransfer()));
afterEach(() => server.close());

const run = (tx: Db, text: string) =>
  tx.query<Record<string, unknown>>({ sql: text, parameters: [] });
const sql = async (text: string) => (await run(db, text)).rows;

/** Brings one here that the user has on his phone too, most with an activity. */
async function taken(record: CheckRecord) {
  const [name, func, request] = KINDS[record];
  const { table, key, below } = CHECKS[record];
  const road = TestBed.inject(DownloadRoad);
  const calls = TestBed.inject(Server);
  let upload: () => Promise<unknown>;
  let finish = async () => {};
  if (record === 'zustandsbewertung') {
    const { zb_id } = server
      .rows(table as 'vrk_zustandsbewertung')
      .find((row) => row.zb_bezeichnung === name)!;
    await road.go((take) => fetchAssessments(calls, [zb_id], take), 1);
    upload = () => TestBed.inject(AssessmentUpload).upload([zb_id]);
  } else {
    const { akt_id } = server.rows('vrk_aktivitaeten').find((row) => row.akt_name === name)!;
    await road.take('akt', wanted([akt_id]), (free) => fetchActivities(calls, free));
    const { AKTs: items } = await loadActivities(db);
    upload = () => TestBed.inject(AktUpload).upload({ items, tours: [], signatureImage: '' });
    const data = { akts: [akt_id], tx: [], txq: [], rma: [], signatureImage: '' };
    finish = async () => {
      await calls.call('uploadAKT', {}, { body: { data } });
      await calls.call(
        'setAppNull',
        { typ: 'tk' },
        { body: { data1: [akt_id] }, accepts: 'empty' },
      );
    };
  }
  const [{ id }] = (await sql(`SELECT ${key} AS id FROM ${table}`)) as { id: number }[];
  told.length = 0;
  const [answers] = below;
  return {
    id,
    upload,
    answers: answers.table,
    /** Goes up from there with what these statements change. */
    async phone(...changes: string[]) {
      let body: object;
      const undone = db.transaction(async (tx) => {
        for (const change of changes) await run(tx, change);
        body = await request(tx, [id], '');
        throw new Error('undone');
      });
      await expect(undone).rejects.toThrow('undone');
      await finish();
      await calls.call(func, {}, { body: body! });
    },
    remarks: () =>
      (server.rows(answers.table) as unknown as Record<string, unknown>[])
        .filter((row) => row[answers.check] === id)
        .map(({ bemerkung }) => bemerkung)
        .filter((text) => `${text}`.endsWith('!')),
    left: async () => [
      ...(await sql(`SELECT 1 FROM ${table}`)),
      ...(await sql('SELECT 1 FROM vrk_aktivitaeten')),
      ...(await sql('SELECT 1 FROM vrk_massnahmen')),
      ...(await sql('SELECT 1 FROM lokal_notes')),
    ],
  };
}

it.each(Object.keys(KINDS) as CheckRecord[])(
  'a %s that was only answered on the other device leaves this one without emptying it, or a question',
  async (record) => {
    const { answers, upload, phone, remarks, left } = await taken(record);
    await phone(`UPDATE ${answers} SET punkte = 2, bemerkung = 'vom Handy!'`);
    const there = remarks();
    expect(there.length).toBeGreaterThan(0);
    const asked = answering();
    await upload();
    expect([asked, told, await left(), locked(server)]).toEqual([
      [],
      ['1 Eintrag ist hochgeladen.'],
      [],
      [],
    ]);
    expect(remarks()).toEqual(there);
  },
);

it.each([
  [
    'doubled and answered once more',
    'vrk_audit_questions_dup',
    'INSERT INTO vrk_audit_questions_dup_cat (id, aid, ref) SELECT 1000000, id, 7 FROM vrk_audits',
    `INSERT INTO vrk_audit_questions_dup (aid, komponente, qid, punkte, bemerkung)
      SELECT id, 1000000, 7, 2, 'vom Handy!' FROM vrk_audits`,
  ],
  [
    'renamed',
    'vrk_audits',
    `UPDATE vrk_audits SET dupname = '[{"kid":7,"name":"Treppenhaus Nord"}]'`,
  ],
] as const)(
  'a category that was only %s on the other device stays so',
  async (_, table, ...changes) => {
    const { upload, phone, left } = await taken('servicecheck');
    await phone(...changes);
    const there = server.rows(table);
    const asked = answering();
    await upload();
    expect([asked, await left(), server.rows(table)]).toEqual([[], [], there]);
  },
);

const double = (aid: number) =>
  insert(db, 'vrk_audit_questions_dup_cat', { aid, ref: 7, app: 1, quest_last: '[{"qid":"7"}]' });

const photo = (tp: string, id: number, lokalid = A) =>
  addPhoto(db, TestBed.inject(Files), tp as 'mnbilder', lokalid, { objekt_id: id });

it.each<[string, CheckRecord, (id: number) => Promise<unknown>]>([
  ['an answer', 'quickcheck', () => sql('UPDATE vrk_raumbuch_questions SET punkte = 0')],
  ['a photo', 'quickcheck', (id) => photo('qcrbilder', id)],
  ['a fault', 'quickcheck', (id) => insert(db, 'vrk_stoerung', { id: A, ref_id: id })],
  [
    'a remark',
    'zustandsbewertung',
    () => sql("UPDATE vrk_zustandsbewertung_detail SET zbd_bemerkung = 'x'"),
  ],
  [
    'a remark on a room',
    'servicecheck',
    () => sql("UPDATE vrk_raum_reinigung SET bemerkung = 'x'"),
  ],
  [
    'what is not relevant',
    'servicecheck',
    () => sql('UPDATE vrk_audit_questions SET nichtrelevant = 1'),
  ],
  ['a hidden question', 'servicecheck', () => sql(`UPDATE vrk_audits SET quest_hide = '["7"]'`)],
  ['a doubled category', 'servicecheck', double],
  [
    'an answer in the questionnaire',
    'servicecheck',
    (id) => insert(db, 'vrk_audit_questionsfk', { auditid: id, questid: 7, punkte: 0 }),
  ],
  ['a photo', 'servicecheck', (id) => photo('fragenbilder', id)],
  [
    'a photo of a measure',
    'servicecheck',
    async (id) => {
      const [measure] = await sql('SELECT id FROM vrk_massnahmen');
      await photo('mnbilder', id, Number(measure['id']));
    },
  ],
  [
    'a measure',
    'servicecheck',
    (id) => insert(db, 'vrk_massnahmen', { id: A + 9, aid: id, mn_art: 'Reinigung' }),
  ],
  ['a defect', 'servicecheck', (id) => insert(db, 'vrk_mangel', { id: A, qs_id: id })],
  [
    'something that an older version has not noted',
    'servicecheck',
    () => sql("DELETE FROM lokal_notes WHERE note LIKE 'fetched %'"),
  ],
])('asks when both devices have entries, here %s in a %s', async (_, record, enter) => {
  const { id, answers, upload, phone, remarks, left } = await taken(record);
  await phone(`UPDATE ${answers} SET punkte = 2, bemerkung = 'vom Handy!'`);
  const there = remarks();
  await enter(id);
  const before = await left();
  let answer = 'hier lassen';
  const asked = answering(() => answer);
  await upload();
  const question = expect.stringMatching(/^Auf dem Server wurde inzwischen etwas geändert/);
  expect([asked, await left(), remarks()]).toEqual([[question], before, there]);

  answer = 'trotzdem hochladen';
  await upload();
  expect([told.at(-1), await left(), remarks()]).toEqual(['1 Eintrag ist hochgeladen.', [], []]);
});

it('a service check is not asked about when only the answer to its own upload was lost', async () => {
  const { id, upload, left } = await taken('servicecheck');
  // its points don't go up
  await sql('UPDATE vrk_audit_questions SET punkte = 2, nichtrelevant = 1');
  await sql("UPDATE vrk_reinigung_questions SET punkte = -1, jein = '', hide = 1");
  await double(id);
  const asked = answering();
  server.fail('uploadqs', { kind: 'errorAfter' });
  await upload();
  expect((await left()).length).toBeGreaterThan(0);
  await upload();
  expect([asked, told.at(-1), await left()]).toEqual([[], '1 Eintrag ist hochgeladen.', []]);
});

it.each<[CheckRecord, CallName, Fault]>([
  ['servicecheck', 'downloadPakete', { kind: 'emptyReply' }],
  ['servicecheck', 'downloadPakete', { kind: 'errorBefore' }],
  ['quickcheck', 'downloadQC', { kind: 'emptyReply' }],
  ['quickcheck', 'downloadQC', { kind: 'lacks', part: 'fragen' }],
])(
  'a %s is neither emptied nor let go because %s says too little: %o',
  async (record, call, fault) => {
    const { answers, upload, phone, remarks, left } = await taken(record);
    await phone(`UPDATE ${answers} SET punkte = 2, bemerkung = 'vom Handy!'`);
    const [before, there] = [await left(), remarks()];
    const asked = answering(() => 'hier lassen');
    server.fail(call, fault);
    await upload();
    expect(asked).toEqual([
      expect.stringMatching(/^(Vielleicht haben andere|Auf dem Server wurde)/),
    ]);
    expect([await left(), remarks()]).toEqual([before, there]);
  },
);

it('nor is a service check that the server tells nothing of, as a colleague has another one of its package', async () => {
  const { answers, upload, phone, remarks, left } = await taken('servicecheck');
  await phone(`UPDATE ${answers} SET punkte = 2, bemerkung = 'vom Handy!'`);
  await sql('UPDATE vrk_audits SET pakete_id = 999');
  const [before, there] = [await left(), remarks()];
  const asked = answering(() => 'hier lassen');
  await upload();
  expect(asked).toEqual([expect.stringMatching(/^Vielleicht haben andere/)]);
  expect([await left(), remarks()]).toEqual([before, there]);
});

it('one that is answered while the upload has begun stays, and is asked about the next time', async () => {
  const { answers, upload, phone, remarks, left } = await taken('quickcheck');
  await phone(`UPDATE ${answers} SET punkte = 2, bemerkung = 'vom Handy!'`);
  const [before, there] = [await left(), remarks()];
  const updates = TestBed.inject(UpdateRun);
  vi.spyOn(updates, 'DBUpdaten').mockImplementationOnce(async () => {
    await sql(`UPDATE ${answers} SET punkte = 0`);
  });
  const asked = answering(() => 'hier lassen');
  await upload();
  expect([asked, await left(), remarks()]).toEqual([[], before, there]);
  expect(told).toEqual([expect.stringMatching(/Sauberkeit Klassenräume/)]);
  await upload();
  expect([asked.length, remarks()]).toEqual([1, there]);
});
