import { TestBed } from '@angular/core/testing';

import type { TrialServer } from '../../../../../server/server';
import { answering } from '../../../../testing/answers';
import { evaluationTransfer } from '../../../../testing/evaluations';
import { addPhoto } from '../../../../testing/places';
import { loadSpez, saveSpez } from '../../../components/spezifikationen/spez-data';
import { UploadSignature } from '../../../components/unterschrift/upload-signature.service';
import { rowOf, storedMeasure } from '../../../pages/mst/mn/mn-data';
import { fetchQuickChecks } from '../../../pages/qc/transfer/quick-check-delivery';
import { QuickCheckUpload } from '../../../pages/qc/transfer/quick-check-upload.service';
import { fetchServiceChecks } from '../../../pages/qs/transfer/service-check-delivery';
import { ServiceCheckUpload } from '../../../pages/qs/transfer/service-check-upload.service';
import { storeRecord } from '../../../pages/record/store-record';
import { fetchAssessments } from '../../../pages/zb/transfer/assessment-delivery';
import { AssessmentUpload } from '../../../pages/zb/transfer/assessment-upload.service';
import { Files } from '../../../platform/files';
import type { DbService } from '../../db/db.service';
import { type CheckRecord, CHECKS } from '../../evaluation/checks/checks';
import { measurePictures } from '../../pictures/record-pictures';
import { Server } from '../../server/call';
import { DownloadRoad } from '../download/download-road.service';
import { sentChecks } from './sent-checks';

type Ids = readonly number[];

const KINDS = {
  quickcheck: [
    'Hygiene Grundschule',
    fetchQuickChecks,
    (ids: Ids) => TestBed.inject(QuickCheckUpload).upload(ids),
  ],
  servicecheck: [
    'Unterhaltsreinigung Rathaus',
    fetchServiceChecks,
    (ids: Ids) => TestBed.inject(ServiceCheckUpload).upload(ids, false),
  ],
  zustandsbewertung: [
    'Räume Rathaus',
    fetchAssessments,
    (ids: Ids) => TestBed.inject(AssessmentUpload).upload(ids),
  ],
} as const;

let server: TrialServer;
let db: DbService;
let asked: string[];
let told: string[];
beforeEach(async () => {
  ({ server, db, asked, told } = await evaluationTransfer());
  vi.spyOn(TestBed.inject(UploadSignature), 'ask').mockResolvedValue('');
});
afterEach(() => server.close());

const sql = async (text: string) =>
  (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;

/** Brings a check here. Completes with its upload, and with its measures: their ids here and there. */
async function downloaded(record: CheckRecord) {
  const [name, fetch, upload] = KINDS[record];
  const { table, key, massnahmen } = CHECKS[record];
  const rows = server.rows(table) as unknown as Record<string, unknown>[];
  const check = rows.find((row) => Object.values(row).includes(name))!;
  const id = check[key] as number;
  const ids = [Number(check['pakete_id'] ?? id)];
  await TestBed.inject(DownloadRoad).go((take) => fetch(TestBed.inject(Server), ids, take), 1);
  const own = `aid = ${id} AND mn_art IN ('${massnahmen.join("','")}')`;
  return {
    measures: (await sql(`SELECT id, online_id FROM vrk_massnahmen WHERE ${own}`)) as {
      id: number;
      online_id: number;
    }[],
    upload: () => upload([id]),
    left: async () => [
      ...(await sql(`SELECT id FROM vrk_massnahmen WHERE ${own}`)),
      ...(await sql(`SELECT 1 FROM ${table} WHERE ${key} = ${id}`)),
      ...(await sql('SELECT 1 FROM bilder_protokoll')),
    ],
  };
}

const there = (online_id: number) =>
  server.rows('vrk_massnahmen').find(({ id }) => id === online_id)!;

/** Somebody else has carried it out, and sends it from his own device. */
function carriedOut(online_id: number): Promise<unknown> {
  const row = { ...there(online_id), online_id, appmn_id: online_id };
  const mn = [{ ...row, erledigt: 100, erledigt2: 100, beschreibung: 'Dort erledigt' }];
  return TestBed.inject(Server).call('uploadmn', {}, { body: { mn } });
}

it.each(Object.keys(KINDS) as CheckRecord[])(
  'a measure of a %s stays on the server as others left it, unless it was changed here too and the user wants that',
  async (record) => {
    const { measures, upload, left } = await downloaded(record);
    const [photographed, changed, ...others] = measures;
    for (const { online_id } of measures) await carriedOut(online_id);
    const [{ mn_art }] = await sql(`SELECT mn_art FROM vrk_massnahmen WHERE id = ${changed.id}`);
    const pfad = measurePictures({ mn_art: mn_art as string });
    const { aid } = there(photographed.online_id);
    await addPhoto(db, TestBed.inject(Files), pfad, photographed.id, { objekt_id: aid });
    await sql(`UPDATE vrk_massnahmen SET beschreibung = 'Hier' WHERE id = ${changed.id}`);
    let answer = 'hier lassen';
    answering(() => answer, (asked = []));
    await upload();
    const erledigt = { beschreibung: 'Dort erledigt', erledigt2: 100 };
    for (const { online_id } of measures) expect(there(online_id)).toMatchObject(erledigt);
    // it can be opened, to change what stays
    expect(await sentChecks(db, record)).toEqual(new Set());

    answer = 'trotzdem hochladen';
    await upload();
    expect(there(changed.online_id)).toMatchObject({ beschreibung: 'Hier', erledigt2: 0 });
    for (const { online_id } of [photographed, ...others])
      expect(there(online_id)).toMatchObject(erledigt);
    const question = expect.stringMatching(
      /ersetzt es: Maßnahme Hier: Beschreibung [^:]*, Status$/,
    );
    expect(asked).toEqual([question, question]);
    expect(server.photos().map(({ kette }) => kette)).toEqual([
      `${pfad}_${photographed.online_id}_${photographed.online_id}_${aid}_0`,
    ]);
    expect([told.at(-1), await left()]).toEqual(['1 Eintrag ist hochgeladen.', []]);
  },
);

/** As the form does it. */
const save = async (id: number, change: object) => {
  const measure = { ...(await storedMeasure(db, id))!, ...change };
  const fields = await loadSpez(db, 'massnahmen', id, '');
  await storeRecord(db, 'massnahmen', id, rowOf(measure), (_, tx) =>
    saveSpez(tx, 'massnahmen', fields, id, id),
  );
};

it.each<[string, boolean, (id: number, upload: () => Promise<void>) => Promise<unknown>]>([
  [
    'that was changed and changed back',
    false,
    async (id) => {
      const { beschreibung } = (await storedMeasure(db, id))!;
      await save(id, { beschreibung: 'Hier' });
      await save(id, { beschreibung });
    },
  ],
  [
    'with another value in a user-defined field',
    true,
    (id) => sql(`UPDATE vrk_spezifikation_value_mn SET value = '0' WHERE target_id = ${id}`),
  ],
  ['on another room', true, (id) => save(id, { raum_id: 1 })],
  [
    'of a check that the server had to make anew',
    true,
    () => sql('UPDATE vrk_raumbuch_quickcheck SET online_id = -999'),
  ],
  [
    'that an older version has downloaded',
    true,
    () => sql("DELETE FROM lokal_notes WHERE kind = 'massnahmen'"),
  ],
  [
    'that was changed back after an upload without an answer',
    true,
    async (id, upload) => {
      const { beschreibung } = (await storedMeasure(db, id))!;
      await save(id, { beschreibung: 'Hier' });
      server.fail('uploadmn', { kind: 'errorAfter' });
      await upload();
      await save(id, { beschreibung });
    },
  ],
])('a measure %s goes up with its check: %s', async (_, goes, change) => {
  const { measures, upload, left } = await downloaded('quickcheck');
  const [{ id, online_id }] = measures;
  const { beschreibung } = there(online_id);
  await change(id, upload);
  await carriedOut(online_id);
  await upload();
  expect([there(online_id).beschreibung, await left()]).toEqual([
    goes ? beschreibung : 'Dort erledigt',
    [],
  ]);
});

it.each([
  ['quickcheck', 'downloadQC'],
  ['zustandsbewertung', 'downloadZB'],
] as const)(
  'asks about a changed measure of a %s when the answer says nothing',
  async (record, func) => {
    const { measures, upload } = await downloaded(record);
    const [{ id, online_id }] = measures;
    await save(id, { beschreibung: 'Hier' });
    await carriedOut(online_id);
    asked = answering(() => 'hier lassen');
    // one tells of the check itself
    server.fail(func, { kind: 'emptyReply' }, 2);
    await upload();
    expect(asked).toEqual([expect.stringMatching(/^Vielleicht haben andere .*Maßnahme Hier/)]);
    expect(there(online_id).beschreibung).toBe('Dort erledigt');
  },
);
