import { TestBed } from '@angular/core/testing';

import { testDatabase } from '../../../../testing/database';
import { evaluationTransfer } from '../../../../testing/evaluations';
import { A, addPhoto } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { fetchQuickChecks } from '../../../pages/qc/transfer/quick-check-delivery';
import { quickCheckRequest } from '../../../pages/qc/transfer/quick-check-request';
import { fetchServiceChecks } from '../../../pages/qs/transfer/service-check-delivery';
import { serviceCheckRequest } from '../../../pages/qs/transfer/service-check-request';
import { fetchAssessments } from '../../../pages/zb/transfer/assessment-delivery';
import { assessmentRequest } from '../../../pages/zb/transfer/assessment-request';
import { Files } from '../../../platform/files';
import { type CheckRecord, CHECKS } from '../../evaluation/checks/checks';
import { OverlaysService } from '../../screen/overlays.service';
import type { Db } from '../../db/db.service';
import { noteSent } from '../../records/server-notes';
import { Server } from '../../server/call';
import { UnguardedRecords } from '../before/unguarded.service';
import { DownloadRoad } from '../download/download-road.service';
import { UploadResults } from '../upload/upload-results';
import { asFetched, noteFetched } from './as-fetched';

const KINDS = {
  quickcheck: {
    name: 'Hygiene Grundschule',
    fetch: fetchQuickChecks,
    upload: ['uploadQC', quickCheckRequest, 'checkq'],
  },
  servicecheck: {
    name: 'Unterhaltsreinigung Rathaus',
    fetch: fetchServiceChecks,
    upload: ['uploadqs', serviceCheckRequest, 'aq'],
  },
  zustandsbewertung: {
    name: 'Räume Rathaus',
    fetch: fetchAssessments,
    upload: ['uploadZB', assessmentRequest, 'zbq'],
  },
} as const;

/** Another device sends what is here, with something else in the first answer. */
async function answerElsewhere(db: Db, record: CheckRecord, id: number, answer: object) {
  const [func, request, list] = KINDS[record].upload;
  const body = (await request(db, [id], '')) as Record<string, object[]>;
  const [first, ...others] = body[list];
  const changed = { ...body, [list]: [{ ...first, ...answer }, ...others] };
  await TestBed.inject(Server).call(func, {}, { body: changed });
}

it.each(Object.keys(KINDS) as CheckRecord[])(
  'a %s that is here is replaced, unless it was changed here and the user wants to keep that',
  async (record) => {
    const { server, db, told } = await evaluationTransfer();
    const overlays = TestBed.inject(OverlaysService);
    const choose = vi.spyOn(overlays, 'choose').mockResolvedValue(0);
    const { name, fetch } = KINDS[record];
    const { table, key, below, massnahmen, fragenbilder } = CHECKS[record];
    const rows = server.rows(table) as unknown as Record<string, unknown>[];
    const check = rows.find((row) => Object.values(row).includes(name))!;
    const id = check[key] as number;
    const download = () => {
      const ids = [Number(check['pakete_id'] ?? id)];
      return TestBed.inject(DownloadRoad).go((take) => fetch(TestBed.inject(Server), ids, take), 1);
    };
    const sql = async (text: string) =>
      (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;
    const remarks = async () =>
      (await sql(`SELECT bemerkung FROM ${below[0].table} ORDER BY bemerkung`))
        .map(({ bemerkung }) => bemerkung)
        .filter((text) => `${text}`.endsWith('!'));
    const colleague = (bemerkung: string) => answerElsewhere(db, record, id, { bemerkung });

    await download();
    await colleague('anders!');
    expect([await download(), await remarks()]).toEqual([true, ['anders!']]);
    expect(choose).not.toHaveBeenCalled();

    await colleague('neu!');
    const found = { aid: id, mn_art: massnahmen[0] };
    await insert(db, 'vrk_massnahmen', { ...found, id: A + 50, beschreibung: 'nur hier' });
    const files = TestBed.inject(Files);
    const [ofQuestion = 'zbmnbilder'] = fragenbilder;
    await addPhoto(db, files, ofQuestion as 'zbmnbilder', A + 50, { objekt_id: id });
    const mine = async () => [
      await remarks(),
      (await sql("SELECT 1 FROM vrk_massnahmen WHERE beschreibung = 'nur hier'")).length,
      (await sql('SELECT 1 FROM bilder_protokoll')).length,
    ];
    await download();
    expect(choose).toHaveBeenCalledExactlyOnceWith(
      expect.stringMatching(new RegExp(`dort geändert.* Fotos: ${name}$`)),
      'Bestätigung',
      ['meins behalten', 'ersetzen'],
    );
    expect(await mine()).toEqual([['anders!'], 1, 1]);

    choose.mockResolvedValue(1);
    await sql(`UPDATE ${table} SET online_id = -${id} WHERE ${key} = ${id}`);
    await download();
    expect(told).toEqual([expect.stringMatching(`nicht ganz hochgeladen.*: ${name}`)]);
    expect(await mine()).toEqual([['anders!'], 1, 1]);

    await sql(`UPDATE ${table} SET online_id = ${id} WHERE ${key} = ${id}`);
    await download();
    expect(await mine()).toEqual([['neu!'], 0, 0]);
    await server.close();
  },
);

it.each<[string, CheckRecord, string, string]>([
  ['a hidden question', 'quickcheck', 'vrk_raumbuch_questions', 'punkte = -1, hide = 1'],
  ['what is not relevant', 'servicecheck', 'vrk_audit_questions', 'punkte = -1, nichtrelevant = 1'],
  ['another question for a room', 'servicecheck', 'vrk_reinigung_questions', 'questid = 5'],
  ['the name of a category', 'servicecheck', 'vrk_audits', `dupname = '{"7":"Nord"}'`],
])('knows that a copy was changed by %s', async (_, record, table, change) => {
  const db = testDatabase();
  const { table: checks, key, below } = CHECKS[record];
  const sql = (text: string) => db.query({ sql: text, parameters: [] });
  await insert(db, checks, { [key]: 7 });
  await sql(`UPDATE vrk_audits SET quest_last = '{"1":[{"id":"4"}]}'`);
  await insert(db, 'vrk_reinigung_questions', { aid: 7, raum_id: 1, questid: 4, punkte: -1 });
  await insert(db, below[0].table, { [below[0].check]: 7, punkte: 1 });
  await noteFetched(db, record, [7]);
  expect((await asFetched(db, record, [7])).size).toBe(1);
  await sql(`UPDATE ${table} SET ${change}`);
  expect((await asFetched(db, record, [7])).size).toBe(0);
});

it('asks before it replaces a check in which something was found before it came', async () => {
  const { server, db, asked } = await evaluationTransfer();
  const { id } = server
    .rows('vrk_raumbuch_quickcheck')
    .find(({ bezeichnung }) => bezeichnung === 'Hygiene Grundschule')!;
  // it stayed when the server didn't want the check any more
  await insert(db, 'vrk_stoerung', { id: A, ref_id: id, beschreibung: 'nur hier' });
  const download = () =>
    TestBed.inject(DownloadRoad).go(() => fetchQuickChecks(TestBed.inject(Server), [id]), 1);
  await download();
  await download();
  expect(asked).toHaveLength(1);
  const { rows } = await db.query({ sql: 'SELECT id FROM vrk_stoerung', parameters: [] });
  expect(rows).toEqual([{ id: A }]);
  await server.close();
});

it.each(['quickcheck', 'zustandsbewertung'] as const)(
  "asks before a %s takes the place of answers from the user's other device",
  async (record) => {
    const { server, db } = await evaluationTransfer();
    const { name, fetch } = KINDS[record];
    const { table, key, below } = CHECKS[record];
    const rows = server.rows(table) as unknown as Record<string, unknown>[];
    const id = rows.find((row) => Object.values(row).includes(name))![key] as number;
    await TestBed.inject(DownloadRoad).go((take) => fetch(TestBed.inject(Server), [id], take), 1);
    const late = async () => {
      const records = { [record]: [id] };
      return TestBed.inject(UnguardedRecords).find(records, new UploadResults());
    };
    const answer = `UPDATE ${below[0].table} SET punkte = 0 WHERE punkte > 0`;
    await db.query({ sql: answer, parameters: [] });
    expect(await late()).toEqual([]);
    // it went up, but the answer to that was lost
    await noteSent(db, record, [{ id, online_id: id }]);
    await answerElsewhere(db, record, id, {});
    expect(await late()).toEqual([]);
    await answerElsewhere(db, record, id, { punkte: 1 });
    expect(await late()).toMatchObject([{ id }]);
    await server.close();
  },
);
