/*
 * Runs the download, upload and deletion of quick checks against a trial server and a local
 * database, then compares the rows on both sides. The first tests start from checks that the
 * server has; the `describe` block builds one that was made here, with a finding of each kind.
 * `server.fail` makes a call go wrong, and a second upload then shows whether the rest follows
 * without doubling anything. What the user was asked and told is collected in `asked` and `told`.
 */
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
import type { Row } from '../../../services/db/schema';
import { Server } from '../../../services/server/call';
import { Locks } from '../../../services/server/locks';
import { DownloadRoad } from '../../../services/transfer/download/download-road.service';
import { CheckDeletion } from '../../../services/transfer/evaluations/check-deletion.service';
import { sentChecks } from '../../../services/transfer/evaluations/sent-checks';
import { stomglbildertasks } from '../../../services/transfer/modules/element-records';
import { ModuleUpload } from '../../../services/transfer/modules/module-upload.service';
import { fetchQuickChecks } from './quick-check-delivery';
import { QuickCheckUpload } from './quick-check-upload.service';

let server: TrialServer;
let db: DbService;
let upload: QuickCheckUpload;
let asked: string[];
let told: string[];

beforeEach(async () => {
  ({ server, db, asked, told } = await evaluationTransfer());
  upload = TestBed.inject(QuickCheckUpload);
});
afterEach(() => server.close());

const sql = async (text: string) =>
  (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;
/**
 * By name, because a check made here gets another id on the server. It returns a list, so a check
 * that arrived twice shows up as two rows.
 */
const checks = (name: string) =>
  server.rows('vrk_raumbuch_quickcheck').filter(({ bezeichnung }) => bezeichnung === name);
const download = (...ids: number[]) =>
  TestBed.inject(DownloadRoad).take('qc', wanted(ids), () =>
    fetchQuickChecks(TestBed.inject(Server), ids),
  );

const TABLES = [
  'vrk_raumbuch_quickcheck',
  'vrk_raumbuch_quickcheck_detail',
  'vrk_raumbuch_questions',
  'vrk_massnahmen',
  'vrk_spezifikation_value_mn',
  'vrk_stoerung',
  'vrk_mangel',
  'bilder_protokoll',
] as const;
/** The tables in which something is left of checks. */
async function left(): Promise<string[]> {
  // Looks for any row at all, not just rows of checks. A test that inserts something else into
  // these tables finds it here too.
  const counts = await Promise.all(TABLES.map((table) => sql(`SELECT 1 FROM ${table}`)));
  return TABLES.filter((_, i) => counts[i].length);
}

it('takes over checks that are not here yet, and locks only what is here then', async () => {
  const [{ id: hygiene }] = checks('Hygiene Grundschule');
  const [{ id: town }] = checks('Reinigung Rathaus');
  const [{ id: taken }] = checks('Glasreinigung Rathaus');
  // the first measure that is made here has the next id
  await insert(db, 'vrk_massnahmen', { id: A, mn_art: 'Standart' });
  // One check comes ahead of the others, so that the second download meets a check that is already
  // here.
  await download(hygiene);
  // Only answers of this first check are stored by now, so the remark marks all of them and would
  // vanish if the second download wrote them again.
  await sql("UPDATE vrk_raumbuch_questions SET bemerkung = 'hier ergänzt'");
  expect(await download(hygiene, town, taken)).toBe(true);

  // The third check is not taken over: the user is told its number, and no lock on it remains.
  expect(told).toEqual([expect.stringContaining(`Nr. ${taken}`)]);
  expect(locked(server)).toEqual([`qc ${hygiene}`, `qc ${town}`]);
  const answers = await sql('SELECT * FROM vrk_raumbuch_questions');
  const sent = server
    .rows('vrk_raumbuch_questions')
    .filter(({ quickcheck_id }) => [hygiene, town].includes(quickcheck_id));
  // of a hidden question only its room knows
  const came = answers.filter(({ online_id }) => online_id);
  // One answer more than the server sent: the blank one that `restoreBlankAnswers` made for the
  // hidden question. It has no `online_id`, so `came` leaves it out.
  expect([came.length, answers.length]).toEqual([sent.length, sent.length + 1]);
  const kept = answers.filter(({ bemerkung }) => bemerkung === 'hier ergänzt');
  expect(new Set(kept.map(({ quickcheck_id }) => quickcheck_id))).toEqual(new Set([hygiene]));
  const questions = new Map(server.rows('vrk_questions').map(({ id, ref }) => [id, ref]));
  // The category of an answer has to be the one its question belongs to, for the blank answer as
  // well.
  expect(
    answers.every((each) => each['tech_id'] === questions.get(each['quest_id'] as number)),
  ).toBe(true);
  // Measures get ids of this device. A is taken by the one inserted above, so the two that came
  // have A + 1 and A + 2, and the second download adds no further copies.
  expect(await sql('SELECT id, aid FROM vrk_massnahmen')).toEqual([
    { id: A, aid: 0 },
    { id: A + 1, aid: hygiene },
    { id: A + 2, aid: hygiene },
  ]);
  // The specifications have to follow their measures to the new ids.
  expect(await sql('SELECT target_id FROM vrk_spezifikation_value_mn')).toEqual([
    { target_id: A + 1 },
    { target_id: A + 2 },
  ]);
});

it('knows its own upload again, which has brought a new room to the server', async () => {
  const [{ id, objekt_id }] = checks('Hygiene Grundschule');
  await download(id);
  const room = server.rows('vrk_raumbuch').find((each) => each.objekt_id === objekt_id)!;
  // A copy of a server room with an id of its own and `online_id` 0, which makes it a room that
  // the server doesn't know yet.
  await insert(db, 'vrk_raumbuch', { ...room, id: A, online_id: 0, in_bearbeitung: 1 });
  const [{ quest_id }] = await sql('SELECT quest_id FROM vrk_raumbuch_questions');
  const answer = {
    quickcheck_id: id,
    objekt_id: room.objekt_id,
    raum_id: A,
    quest_id: Number(quest_id),
  };
  await insert(db, 'vrk_raumbuch_questions', { ...answer, punkte: 1, bemerkung: 'Staub' });
  // The server stores the upload and reports an error all the same: the next check finds the
  // remark there, while the check is still on the device.
  server.fail('uploadQC', { kind: 'errorAfter' });
  await upload.upload([id]);
  expect(JSON.stringify(server.rows('vrk_raumbuch_questions'))).toContain('Staub');

  await sql(
    "UPDATE vrk_raumbuch_questions SET bemerkung = 'Staub, Spinnen' WHERE bemerkung = 'Staub'",
  );
  // Emptied in place, because this very array is the one being filled. Only the questions of the
  // second upload count below.
  asked.length = 0;
  await upload.upload([id]);
  // Just the usual question: the changes on the server are recognised as those of the first try,
  // so no further one is asked.
  expect(asked).toEqual([expect.stringContaining('Check hochladen')]);
  expect(await left()).toEqual([]);
});

describe('a check that was made here', () => {
  /** A room of the server, and its object. */
  let room: Row<'vrk_raumbuch'>;

  /** It has a room that was made here too, and in that one finding of each kind, with its photo. */
  beforeEach(async () => {
    room = server.rows('vrk_raumbuch').find(({ geschoss }) => geschoss > 0)!;
    const { objekt_id } = room;
    const lists = { cat_first: '[]', quest_first: '{}', stufen: '[]', objekt: '' };
    const check = { objekt_id, typ: 'raum', user_id: 1, ...lists };
    await insert(db, 'vrk_raumbuch_quickcheck', { ...check, id: A, bezeichnung: 'Rundgang' });
    await insert(db, 'vrk_raumbuch', {
      ...room,
      id: A,
      online_id: 0,
      bezeichnung: 'Abstellraum',
      in_bearbeitung: 1,
    });
    const header = { quickcheck_id: A, objekt_id, quest_hide: '[]', cat_last: '[]' };
    // One element has the new room, whose id must be replaced on the way up, the other a room of
    // the server, whose id must stay.
    await insert(
      db,
      'vrk_raumbuch_quickcheck_detail',
      { ...header, id: A, raum_id: A, bemerkung: 'neu' },
      { ...header, id: B, raum_id: room.id },
    );
    const answer = { quickcheck_id: A, quickcheckd_id: A, objekt_id, raum_id: A, jein: '' };
    // Covers what counts as entered: question 1 has points, question 2 has -1 but a remark, and
    // question 3 has neither, so it isn't sent.
    await insert(
      db,
      'vrk_raumbuch_questions',
      { ...answer, quest_id: 1, punkte: 2 },
      { ...answer, quest_id: 2, punkte: -1, bemerkung: 'verschlossen' },
      { ...answer, quest_id: 3, punkte: -1 },
    );
    // Measure, fault and defect share the id A, so a mix-up between their tables or photos can't
    // be put down to different ids.
    const found = { id: A, objekt_id, raum_id: A };
    const mn_art = 'QuickCheck';
    await insert(
      db,
      'vrk_massnahmen',
      { ...found, aid: A, mn_art, beschreibung: 'Putzen' },
      { ...found, id: B, aid: A, mn_art, beschreibung: 'Lüften' },
    );
    await insert(db, 'vrk_stoerung', { ...found, ref_id: A, beschreibung: 'Spind klemmt' });
    await insert(db, 'vrk_mangel', { ...found, qc_id: A, bezeichnung: 'Riss' });
    const files = TestBed.inject(Files);
    for (const tp of ['qcmnbilder', 'qcstobilder', 'qcmglbilder'] as const)
      await addPhoto(db, files, tp, A, { objekt_id: A });
    // Photos of questions hold the check's id in both `onlineid` and `objekt_id`; `lokalid` is the
    // question. Both places have to get the new id during the upload.
    const ofQuestion = { lokalid: 1, onlineid: A, itemid: A, objekt_id: A };
    await addPhoto(db, files, 'qcrbilder' as never, 1, ofQuestion);
  });

  /** What the server has of it, each time it came. */
  const onServer = () =>
    checks('Rundgang').map(({ id }) => {
      const headers = server.rows('vrk_raumbuch_quickcheck_detail');
      const rooms = headers.filter(({ quickcheck_id }) => quickcheck_id === id);
      const answers = server.rows('vrk_raumbuch_questions');
      const measures = server
        .rows('vrk_massnahmen')
        .filter(({ mn_art }) => mn_art === 'QuickCheck');
      return {
        rooms: rooms.map(({ raum_id }) => nameOf(raum_id)),
        answers: answers.filter((each) => each.quickcheck_id === id).map((each) => each.quest_id),
        measures: measures.filter(({ aid }) => aid === id).map((each) => each.beschreibung),
        defects: server.rows('vrk_mangel').filter(({ qc_id }) => qc_id === id).length,
      };
    });
  const nameOf = (id: number | null) =>
    server.rows('vrk_raumbuch').find((each) => each.id === id)?.bezeichnung;
  const faults = () =>
    server.rows('vrk_stoerung').filter(({ beschreibung }) => beschreibung === 'Spind klemmt');
  // A function, because `room` is set only in `beforeEach`. Question 3 is missing on purpose, as
  // nothing was entered for it.
  const whole = () => ({
    rooms: ['Abstellraum', room.bezeichnung],
    answers: [1, 2],
    measures: ['Putzen', 'Lüften'],
    defects: 1,
  });

  it('goes up with all that hangs on it, and names its room by the new id everywhere', async () => {
    await upload.upload([A]);
    expect(asked).toEqual(['Möchten Sie den Check hochladen?']);
    expect(told).toEqual(['1 Eintrag ist hochgeladen.']);
    expect([onServer(), faults().length, await left()]).toEqual([[whole()], 1, []]);
    const [{ id }] = checks('Rundgang');
    // Must be the id that the server gave the room, not A; the photo of the question is compared
    // with it below.
    const [{ raum_id }] = faults();
    expect(nameOf(raum_id)).toBe('Abstellraum');
    const photos = server.photos().map(({ kette }) => kette);
    // Three photos of findings and one of a question.
    expect(photos).toHaveLength(4);
    expect(photos).toContain(`qcrbilder_1_${id}_${id}_${raum_id}`);
    // The fourth part of the name is the check. In `qcrbilder_1_8_8_3`, for example, index 3 gives
    // the second 8.
    expect(photos.every((each) => each.split('_')[3] === `${id}`)).toBe(true);
  });

  it('sends its fault without building, activity and question, which others go up with', async () => {
    const own = { geb_id: 5, akt_id: 6, quest_id: 7 };
    await insert(db, 'vrk_stoerung', { ...own, id: B, beschreibung: 'Spind klemmt' });
    // Without a condition, so that the check's own fault and B have the same three ids. Any
    // difference on the server then comes from the way they went up.
    await sql('UPDATE vrk_stoerung SET geb_id = 5, akt_id = 6, quest_id = 7');
    await upload.upload([A]);
    await TestBed.inject(ModuleUpload).send('stoerungen', [B]);
    // The check's fault went first and has lost the three ids; B was sent as a module of its own
    // and keeps them.
    expect(faults()).toMatchObject([{ geb_id: 0, akt_id: 0, quest_id: 0 }, own]);
  });

  it('ends the locks of known faults and defects in it', async () => {
    const [{ id: online_id }] = server.rows('vrk_stoerung');
    const [{ id: defect }] = server.rows('vrk_mangel');
    await insert(db, 'vrk_stoerung', { id: B, online_id, ref_id: A });
    await insert(db, 'vrk_mangel', { id: B, online_id: defect, qc_id: A });
    const locks = TestBed.inject(Locks);
    // Locks go by the server's ids, not by B, the id of both rows here.
    await locks.lock('sto', [online_id]);
    await locks.lock('mgl', [defect]);
    await upload.upload([A]);
    expect([told, locked(server)]).toEqual([['1 Eintrag ist hochgeladen.'], []]);
  });

  // Each row names the call that goes wrong and how. Faults and defects both go through
  // `uploadmst` and both have the id A, so `after: 1` is what aims at the defect.
  it.each<[string, CallName, Fault]>([
    ['the line breaks before its measures', 'uploadmn', { kind: 'cutRequest' }],
    ['a measure is not confirmed', 'uploadmn', { kind: 'skips', id: B }],
    ['its fault is refused', 'uploadmst', { kind: 'errorBefore' }],
    ['its defect is not confirmed', 'uploadmst', { kind: 'skips', id: A, after: 1 }],
  ])('is there once, though %s, and the rest follows', async (_, call, fault) => {
    // A second check goes along to show that the trouble of one doesn't keep the other from being
    // finished.
    const [{ id: known }] = checks('Technik Grundschule');
    await download(known);
    server.fail(call, fault);
    await upload.upload([known, A]);
    // the others aren't held up
    expect([await sentChecks(db, 'quickcheck'), locked(server)]).toEqual([new Set([A]), []]);
    expect(told).toEqual([
      expect.stringMatching(
        /^1 Eintrag .*(Maßnahme|Störung|Mangel) .*Schon auf dem Server.*: Check Rundgang$/,
      ),
    ]);

    // the server offers it by now, but it is still here
    await download(checks('Rundgang')[0].id);
    told.length = 0;
    // Sends what is still missing. The comparison with a single `whole()` shows that the check
    // wasn't created a second time.
    await upload.upload([A]);
    expect(told).toEqual(['1 Eintrag ist hochgeladen.']);
    expect([onServer(), faults().length, await left()]).toEqual([[whole()], 1, []]);
    expect(server.photos()).toHaveLength(4);
  });

  it('is not sent again unasked when no reply came', async () => {
    server.fail('uploadQC', { kind: 'cutReply' });
    await upload.upload([A]);
    expect(told).toEqual([expect.stringMatching(/^Die Einträge sind noch auf dem Gerät/)]);
    await upload.upload([A]);
    // The first upload asked once. The second asks the usual question at index 1 and then, at
    // index 2, whether to send again despite the unclear outcome.
    expect(asked[2]).toMatch(/keine klare Antwort.*: Check Rundgang$/);
  });

  it('waits with its findings while the server refuses its room, but no other check does', async () => {
    const [{ id: known }] = checks('Technik Grundschule');
    await download(known);
    server.fail('daUpload', { kind: 'skips', id: A }, 9);
    await upload.upload([known, A]);
    expect(told).toEqual([
      expect.stringMatching(
        /^1 .*Der Ort .*: Check Rundgang<br>In „Räume“ wartet: Raum Abstellraum$/,
      ),
    ]);
    // Nothing of the check may reach the server before its room has an id there, so it stays here
    // whole while the known check is gone.
    expect([onServer(), await sql('SELECT id FROM vrk_raumbuch_quickcheck')]).toEqual([
      [],
      [{ id: A }],
    ]);
    expect(await sql('SELECT id FROM vrk_massnahmen')).toEqual([{ id: A }, { id: B }]);
  });

  it('is left alone by the upload of its room, and deleted with all that hangs on it', async () => {
    // Fault and defect A are in this room, yet they belong to the check and have to go up with it.
    // The upload of the room must not pick them up.
    expect(await stomglbildertasks(db, [A], 'raum_id')).toEqual({
      stoids: [],
      mglids: [],
      bilderIds: [],
    });
    // Belongs to another check, number 7, and has to survive: it is why `vrk_stoerung` is still
    // listed after the deletion.
    await insert(db, 'vrk_stoerung', { id: B, ref_id: 7 });
    await TestBed.inject(CheckDeletion).delQC([A]);
    expect(await left()).toEqual(['vrk_stoerung']);
    const files = TestBed.inject(Files);
    // Photos of questions lie in a folder for each question, here `q1`. The files must go too, not
    // just their rows.
    const folders = ['qcmnbilder', 'qcstobilder', 'qcmglbilder', 'qcrbilder/q1'];
    const there = await Promise.all(folders.map((folder) => files.list(`Tarvo/${folder}`)));
    expect(there.flat()).toEqual([]);
  });
});
