/*
 * Takes activities from a trial server into the local database, works on them and uploads them,
 * then checks what is left on both sides. Places and questions are downloaded before each test.
 * `told` collects the messages to the user, `unwanted` the labels offered to him for deletion, and
 * `ticked` is his answer. Many tests let one server call fail, then compare the activities here,
 * the queued photos, the locks and the server's rows; a second upload often shows that the rest
 * still goes up.
 */
import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import { colleague } from '../../../../../e2e/colleague';
import type { TrialServer } from '../../../../../server/server';
import { answering } from '../../../../testing/answers';
import { downloadPlaces, downloadQuestions } from '../../../../testing/downloaded';
import { A, addPhoto } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { listening } from '../../../../testing/told';
import { wanted } from '../../../../testing/wanted';
import { UploadSignature } from '../../../components/unterschrift/upload-signature.service';
import { Files } from '../../../platform/files';
import { DbService } from '../../../services/db/db.service';
import { confirmActivity } from '../../../services/evaluation/counts/status';
import { PictureUpload } from '../../../services/pictures/picture-upload';
import { Prompts } from '../../../services/screen/prompts.service';
import { Server } from '../../../services/server/call';
import { Locks } from '../../../services/server/locks';
import { UnclearAnswers } from '../../../services/transfer/before/unclear-answers.service';
import { DownloadRoad } from '../../../services/transfer/download/download-road.service';
import type { Wanted } from '../../../services/transfer/download/taking';
import { KindUpload } from '../../record/kind-upload.service';
import { type Activities, loadActivities } from '../akt-items';
import { answerOf } from '../task/answers';
import { openElement, saveTat } from '../task/stored-answers';
import { loadTask } from '../task/task-data';
import { storeNotes } from '../tours';
import { fetchActivities } from './akt-delivery';
import { signedFor } from './akt-load';
import { AktUpload } from './akt-upload.service';

let server: TrialServer;
let db: DbService;
let told: string[];
/** What the server didn't name, as the user reads it, and which of it he ticks for deletion. */
let unwanted: (readonly string[])[];
/**
 * Indexes into the labels of the prompt. It is read when the prompt comes, so a test sets it
 * before the upload.
 */
let ticked: number[];

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  // Tasks refer to categories and checks to rooms. Without these rows a download would report them
  // as unknown, and `told` would not be empty where a test expects that.
  await downloadPlaces(server, db);
  await downloadQuestions(server, db);
  told = [];
  listening(told);
  [unwanted, ticked] = [[], []];
  vi.spyOn(TestBed.inject(Prompts), 'tick').mockImplementation(async (_, __, labels) => {
    unwanted.push(labels);
    return ticked;
  });
});
afterEach(() => server.close());

const sql = async (text: string) => (await db.query({ sql: text, parameters: [] })).rows;
/**
 * Looks in the server's rows, so it works before anything is downloaded; a name that isn't there
 * throws.
 */
const idsOf = (...names: string[]) =>
  names.map((name) => server.rows('vrk_aktivitaeten').find((row) => row.akt_name === name)!.akt_id);
const tours = () => server.rows('vrk_aktrm');
/** What this user has kept from others. */
const locked = () =>
  (server.rows('server_locks' as never) as { kind: string; record_id: number; user_id: number }[])
    .filter(({ kind, user_id }) => kind === 'akt' && user_id === 1)
    .map(({ record_id }) => record_id);

/** Takes over single activities, and tours by their rows on the server. */
async function download(names: string[], ...rm: { rma_id: number; detail: string | null }[]) {
  // `detail` holds the activity ids of one date as JSON. As `parts` they make `fetchActivities`
  // ask for a tour, and two rows with the same `rma_id` stay two entries.
  const dates = rm.map(({ rma_id, detail }) => ({
    id: rma_id,
    title: 'Rundgang',
    parts: (JSON.parse(detail!) as unknown[]).map(Number),
  }));
  const fetch = (free: readonly Wanted[]) => fetchActivities(TestBed.inject(Server), free);
  const chosen = [...wanted(idsOf(...names)), ...dates];
  await TestBed.inject(DownloadRoad).take('akt', chosen, fetch);
  return loadActivities(db);
}

/** Answers all questions about the first element of an activity. */
async function answer(akt_id: number): Promise<number> {
  const task = (await loadTask(db, akt_id))!;
  const [element] = task.secuency;
  const rows = await openElement(db, task, element);
  // Pairs rows and questions by position, so `openElement` has to return them in the order of the
  // questions.
  const answers = task.questions.map((question, i) => answerOf(question, rows[i]));
  // A remark is enough for `begun` to count the activity as answered, so a later download leaves
  // it as it is.
  for (const each of answers) each.bem = 'so weit gut';
  await saveTat(db, task, element, answers, true);
  return task.tx_id;
}

/**
 * The parts of tours go behind the single activities, because `countTicked` cuts the list by that
 * order. With one single activity and a tour of three, `items` has four entries, and 4 - 3 leaves
 * the first as the single one.
 */
const upload = ({ AKTs, RM }: Activities, signatureImage = '') =>
  TestBed.inject(AktUpload).upload({
    items: [...AKTs, ...RM.flatMap(({ members }) => members)],
    tours: RM,
    signatureImage,
  });

it('takes over two dates of a tour, and keeps what was answered and noted since', async () => {
  // Both rows have the same `rma_id` and differ in their date, so this also checks that
  // `storeTour` looks at the start too.
  const weekly = tours().filter(({ rma_id }) => rma_id === 42);
  const names = ['Rundgang Erdgeschoss', 'Sauberkeit Klassenräume'];
  const { AKTs, RM } = await download(names, ...weekly);
  expect([told, AKTs.length, RM.map(({ members }) => members.length)]).toEqual([[], 2, [2, 2]]);

  // Two ways of having begun: the first activity has answers in its task, the second is a check,
  // where `begun` goes by the confirmation in the activity itself.
  await answer(AKTs[0].id);
  await confirmActivity(db, AKTs[1].id, true);
  // Written by the id of the local row, since `rma_id` would hit both dates. The second date has
  // to keep its empty note.
  await storeNotes(db, RM[0].id, { rma_besch: 'Schlüssel fehlt' });
  const again = await download(names, ...weekly);
  expect(told).toEqual([expect.stringMatching(/so geblieben.*: Rundgang Erdgeschoss, Sauberk/)]);
  expect(again.AKTs[0].status).toMatch(/^[1-9]/);
  expect(again.AKTs[1].df).toBe(true);
  expect(again.RM.map(({ rma_besch }) => rma_besch)).toEqual(['Schlüssel fehlt', '']);
  // Five rows with five different ids after two downloads: no task was doubled, and no id was
  // given out twice.
  expect(await sql('SELECT count(DISTINCT tx_id) AS c, count(*) AS n FROM vrk_tx')).toEqual([
    { c: 5, n: 5 },
  ]);
});

it('tells how much of it is newer than this device, but not of what stays', async () => {
  const names = ['Rundgang Erdgeschoss', 'Sauberkeit Klassenräume'];
  const [{ AKTs }] = [await download(names)];
  const { questions, categories } = (await loadTask(db, AKTs[0].id))!;
  const [{ id }] = categories.filter(({ level }) => level === 3);
  // `unknownInTasks` reports a missing category and its questions as well. The number expected
  // below is therefore these questions, plus one for the category and one for the room deleted
  // next.
  const lost = questions.filter(({ ref }) => ref === id).length;
  await sql(`DELETE FROM vrk_categories WHERE id = ${id}`);
  const [room] = await sql('SELECT raum_id AS id FROM vrk_raumbuch_quickcheck_detail');
  await sql(`DELETE FROM vrk_raumbuch WHERE id = ${(room as { id: number }).id}`);
  await download(names);
  expect(told).toEqual([expect.stringContaining(`oder Fragen (${lost + 2})`)]);
  // From here on both activities have been begun. Nothing is taken anew, so what is missing for
  // them is no longer counted.
  await answer(AKTs[0].id);
  await confirmActivity(db, AKTs[1].id, true);
  await download(names);
  expect(told[1]).not.toContain('oder Fragen');
});

describe('an upload', () => {
  let task: number;
  let member: number;
  let tx_id: number;
  let open: Activities;

  /** A task with a photo, a fault and a defect, and a tour of which one activity was done. */
  beforeEach(async () => {
    const [evening] = tours();
    open = await download(['Rundgang Erdgeschoss'], evening);
    [task, member] = [open.AKTs[0].id, open.RM[0].members[0].id];
    tx_id = await answer(task);
    const files = TestBed.inject(Files);
    // A photo hangs on its task by the `tx_id` in `onlineid`, and on the activity by `objekt_id`,
    // which is what `taskPictures` searches by.
    const onlineid = tx_id;
    await addPhoto(db, files, 'txbilder' as never, 7, { objekt_id: task, onlineid, itemid: 3 });
    // Both findings may have the id A, as faults and defects lie in separate tables. `foundDuring`
    // finds them by `akt_id`.
    const found = { id: A, akt_id: task, objekt_id: 1 };
    await insert(db, 'vrk_stoerung', { ...found, beschreibung: 'Licht flackert', quest_id: 5 });
    await insert(db, 'vrk_mangel', { ...found, bezeichnung: 'Riss' });
    // This one belongs to the fault and not to the task, so two photos are queued in all.
    await addPhoto(db, files, 'aktstobilder', A);
    await storeNotes(db, open.RM[0].id, { rma_begr: 'kein Schlüssel', rma_userid: 3 });
    // Loaded again because the tour read before doesn't have the notes that were just stored.
    open = await loadActivities(db);
    // Emptied in place: `listening` was given this very array, so messages would never reach a new
    // one.
    told.length = 0;
  });

  const left = async () => {
    const { AKTs, RM } = await loadActivities(db);
    return [...AKTs, ...RM.flatMap(({ members }) => members)].map(({ id }) => id);
  };
  const waiting = () => sql('SELECT tp FROM bilder_protokoll');
  // Faults and defects in one list, but only those of the single activity; the tour has none.
  const onServer = () =>
    [...server.rows('vrk_stoerung'), ...server.rows('vrk_mangel')].filter(
      ({ akt_id }) => akt_id === task,
    );

  it('takes everything along, and only that releases the activities', async () => {
    await upload(open, 'data:image/png;base64,AA==');
    // Four activities went up, but a tour counts as one: the single activity and the tour make 2.
    expect(told).toEqual(['2 Einträge sind hochgeladen.']);
    expect([await left(), await waiting(), locked()]).toEqual([[], [], []]);
    expect(onServer()).toMatchObject([{ quest_id: 5 }, { bezeichnung: 'Riss' }]);
    expect(tours()[0]).toMatchObject({ rma_begr: 'kein Schlüssel', rma_userid: 3 });
    const answers = server.rows('vrk_tx_questions');
    expect(answers.every(({ txq_bemerkung }) => txq_bemerkung === 'so weit gut')).toBe(true);
    expect(server.rows('server_signatures' as never)).toHaveLength(1);
  });

  it('leaves what the reply does not name as it was, with its tour, until the next one', async () => {
    // The server is told what to omit by the `tx_id` of a task, so that of the tour's first
    // activity is looked up.
    const [{ tx_id: id }] = (await sql(`SELECT tx_id FROM vrk_tx WHERE akt_id = ${member}`)) as {
      tx_id: number;
    }[];
    server.fail('uploadAKT', { kind: 'omits', id });
    await upload(open);
    // One of the three parts of the tour is missing, so the tour isn't whole and only the single
    // activity counts.
    expect(told).toEqual([expect.stringMatching(/^1 Eintrag .*Keller abschließen/)]);
    // The other parts are released at once, though their tour has to wait for the last one.
    expect([await left(), locked()]).toEqual([[member], [member]]);
    expect(unwanted).toEqual([['Aktivität Keller abschließen']]);

    await upload(await loadActivities(db));
    // With its last activity the tour itself leaves the device.
    expect([await left(), locked(), await sql('SELECT id FROM vrk_aktrm')]).toEqual([[], [], []]);
  });

  it('deletes just what the user ticks of that, and sends what was found there all the same', async () => {
    server.fail('uploadAKT', { kind: 'omits' });
    // With no id given the reply omits all four activities, and all are offered. Index 0 ticks the
    // single one.
    ticked = [0];
    await upload(open);
    expect(unwanted[0]).toHaveLength(4);
    // The label counts the task's own photo; that of the fault isn't lost with the activity and
    // doesn't count.
    expect(unwanted[0][0]).toBe('Aktivität Rundgang Erdgeschoss (Antworten: 10, Fotos: 1)');
    const others = open.RM[0].members.map(({ id }) => id);
    // The findings outlive the deleted activity: they haven't been sent yet, and the photo of the
    // fault is still queued.
    expect([await left(), onServer(), await waiting()]).toEqual([
      others,
      [],
      [{ tp: 'aktstobilder' }],
    ]);
    // The lock may be given back only after `upload` has resolved, so this waits for it.
    await vi.waitFor(() => expect(locked()).toEqual(others));
    // The file of the task's photo is deleted too; what remains is its empty folder.
    const [{ name }] = await TestBed.inject(Files).list('Tarvo/txbilder');
    expect(await TestBed.inject(Files).list(`Tarvo/txbilder/${name}`)).toEqual([]);
    // Both have to go up one by one, although the activity that they name is no longer here.
    await TestBed.inject(KindUpload).send('stoerungen', A);
    await TestBed.inject(KindUpload).send('mangel', A);
    expect([onServer().length, await waiting()]).toEqual([2, []]);
  });

  it.each(['cutReply', 'errorAfter', 'emptyReply', 'loginPage'] as const)(
    'keeps all of it without a question when no whole reply comes: %s',
    async (kind) => {
      server.fail('uploadAKT', { kind });
      await upload(open);
      // Without a whole reply nothing is known of what the server has stored. So all four
      // activities and both photos stay, and the findings aren't sent before their activities are
      // through.
      expect([(await left()).length, (await waiting()).length, onServer()]).toEqual([4, 2, []]);
      expect(unwanted).toEqual([]);
      await upload(open);
      // Two and not four: the second upload must not double the findings.
      expect([await left(), await waiting(), onServer().length]).toEqual([[], [], 2]);
    },
  );

  it('keeps the signature for what stays, until that is changed', async () => {
    const image = 'data:image/png;base64,AA==';
    const given = async (now: Activities) => {
      // The single activity has gone up by then, so the signature is asked for with the parts of
      // the tour alone.
      const [items, tours] = [now.RM.flatMap(({ members }) => members), now.RM];
      return TestBed.inject(UploadSignature).given(signedFor(db, { items, tours }));
    };
    const ids = await sql(`SELECT tx_id FROM vrk_tx WHERE akt_id = ${member}`);
    server.fail('uploadAKT', { kind: 'omits', id: (ids[0] as { tx_id: number }).tx_id });
    await upload(open, image);
    const stays = await loadActivities(db);
    expect(await given(stays)).toBe(image);
    // to look at an element changes nothing
    const looked = (await loadTask(db, member))!;
    // Opening makes blank answers. `signedFor` drops them with `isAnswered`, so the contents are
    // still those that were signed.
    for (const element of looked.secuency) await openElement(db, looked, element);
    expect(await given(stays)).toBe(image);
    // Real answers change the contents, and the signature no longer stands for them.
    await answer(member);
    expect(await given(stays)).toBe('');
  });

  it('asks for a new signature when a field of a fault was filled in since', async () => {
    const { AKTs: items } = open;
    const signed = signedFor(db, { items, tours: [] });
    const signature = TestBed.inject(UploadSignature);
    await signature.keep('data:image/png;base64,AA==', signed);
    expect(await signature.given(signed)).not.toBe('');
    await insert(db, 'vrk_spezifikationen', { id: 999, speztyp: 'stoerungen' });
    // The value lies in a table of its own while the row of the fault stays the same, so the
    // signed contents have to take in more than that row.
    await insert(db, 'vrk_stoerungen_spez', { target_id: A, spez_id: 999, value: '40 €' });
    expect(await signature.given(signed)).toBe('');
  });

  it('leaves each photo with its task, though the server has given one the number of another', async () => {
    const [first] = server.rows('vrk_tx').filter(({ akt_id }) => akt_id === task);
    const [other] = (await sql(`SELECT tx_id FROM vrk_tx WHERE akt_id = ${member}`)) as {
      tx_id: number;
    }[];
    // The tour's task gets the number here that the server has for the task with the photo. Photos
    // know their task by number alone, so renumbering one task after the other could carry the
    // photo along to the wrong one. The answers are changed too, to stay with their task.
    for (const table of ['vrk_tx', 'vrk_tx_questions'])
      await sql(`UPDATE ${table} SET tx_id = ${first.tx_id} WHERE tx_id = ${other.tx_id}`);
    // As no photo is really sent, its row stays in the queue, where the `onlineid` can be read
    // afterwards.
    vi.spyOn(TestBed.inject(PictureUpload), 'bilderhochladen').mockResolvedValue(true);
    await upload(open);
    expect(await sql("SELECT onlineid FROM bilder_protokoll WHERE tp = 'txbilder'")).toEqual([
      { onlineid: first.tx_id },
    ]);
  });

  it('releases the activities also when their faults have to stay', async () => {
    // Hits one call, that of the faults. The defect goes up with the next one, hence the single
    // finding on the server.
    server.fail('uploadmst', { kind: 'errorBefore' });
    await upload(open);
    expect([await left(), locked(), onServer().length]).toEqual([[], [], 1]);
    // its own list sends it, and its photo
    expect(await sql('SELECT beschreibung FROM vrk_stoerung')).toEqual([
      { beschreibung: 'Licht flackert' },
    ]);
    expect(await waiting()).toEqual([{ tp: 'aktstobilder' }]);
  });
});

describe('an activity with a check', () => {
  // Three numbers: the activities here, the checks here and this user's locks on the server.
  const here = async () => [
    (await loadActivities(db)).AKTs.length,
    (await sql('SELECT id FROM vrk_raumbuch_quickcheck')).length,
    locked().length,
  ];

  it('stays with it until the server has both, and goes up with the next try', async () => {
    const open = await download(['Sauberkeit Klassenräume']);
    server.fail('uploadQC', { kind: 'errorBefore' });
    await upload(open);
    expect(told).toEqual([
      expect.stringMatching(/^Die Einträge sind noch .*: Aktivität Sauberkeit Klassenräume$/),
    ]);
    // A failed call says nothing about what the server lacks, so the user isn't asked to delete
    // anything.
    expect([await here(), unwanted]).toEqual([[1, 1, 1], []]);
    await upload(await loadActivities(db));
    expect([await here(), told[1]]).toEqual([[0, 0, 0], '1 Eintrag ist hochgeladen.']);
  });

  it('goes with it when the server names neither and the user wants that', async () => {
    const open = await download(['Sauberkeit Klassenräume']);
    // Two calls omit the check: after the first nothing is ticked and all stays, after the second
    // the user ticks it.
    server.fail('uploadQC', { kind: 'omits' }, 2);
    await upload(open);
    expect(await here()).toEqual([1, 1, 1]);
    ticked = [0];
    await upload(open);
    // Activity and check share one label, so that neither can be deleted without the other.
    expect(unwanted[1]).toEqual([
      expect.stringMatching(/^Aktivität Sauberkeit Klassenräume, Check .*Antworten/),
    ]);
    await vi.waitFor(async () => expect(await here()).toEqual([0, 0, 0]));
  });

  it('stays with it where a colleague has it, though no reply says so', async () => {
    const open = await download(['Sauberkeit Klassenräume']);
    const ids = open.AKTs.map(({ id }) => id);
    // Gives back the lock from the download, as the colleague couldn't take it otherwise.
    await TestBed.inject(Locks).release('akt', ids);
    const call = await colleague(server);
    await call('blockMstIds', { data1: ids }, '&typ=akt');
    await upload(open);
    // The last number is 0 because `locked` counts this user's locks, and the colleague holds this
    // one.
    expect([await here(), unwanted]).toEqual([[1, 1, 0], []]);
    expect(told).toEqual([expect.stringMatching(/jemand anders: Aktivität Sauberkeit Klassen/)]);
  });

  it('is done once the server has the check, whose findings go up from its own list', async () => {
    const open = await download(['Sauberkeit Klassenräume']);
    const [{ id }] = (await sql('SELECT id FROM vrk_raumbuch_quickcheck')) as { id: number }[];
    // The fault names the check in `ref_id` and no activity, so it is found through `checksOf` and
    // not by `foundDuring`.
    await insert(db, 'vrk_stoerung', { id: A, ref_id: id, objekt_id: 1 });
    server.fail('uploadmst', { kind: 'errorBefore' });
    await upload(open);
    expect(told).toEqual([expect.stringMatching(/^1 Eintrag .*in der Liste „Checks“/)]);
    // The activity is gone and released, while the check stays for the sake of its unsent fault.
    expect(await here()).toEqual([0, 1, 0]);
  });

  it('has its findings asked about first that the server may have already', async () => {
    const open = await download(['Sauberkeit Klassenräume']);
    const [{ id }] = (await sql('SELECT id FROM vrk_raumbuch_quickcheck')) as { id: number }[];
    await insert(db, 'vrk_stoerung', { id: A, ref_id: id, objekt_id: 1, beschreibung: 'Kalt' });
    // The fault has no `akt_id`, so the question can come up only if the upload looks into the
    // check as well.
    await TestBed.inject(UnclearAnswers).mark('stoerungen', [{ id: A }]);
    const asked = answering();
    await upload(open);
    expect(asked).toEqual([expect.stringMatching(/dann doppelt: .*Kalt/)]);
  });
});

it('brings a service check along, and sends it with the signature of the activities', async () => {
  // A row that doesn't come with the check; the download must not clear the catalogue to store its
  // own entries.
  await insert(db, 'vrk_massnahmen_katalog', { id: 99999, cat_id: 1, text: 'bleibt' });
  await download(['Reinigungsfirma prüfen']);
  const check = await sql('SELECT id, name FROM vrk_audits');
  expect(check).toEqual([{ id: expect.any(Number), name: 'Unterhaltsreinigung Grundschule' }]);
  expect(await sql('SELECT text FROM vrk_massnahmen_katalog')).toEqual([{ text: 'bleibt' }]);

  // Confirms parts of the check in the activity, which alone knows of them. As the audit is here,
  // `begun` has the second download leave this row, or `df` would be lost.
  await sql(`UPDATE vrk_aktivitaeten SET akt_taetigkeitdata = '{"qsarray":{"qs":[0,1]}}'`);
  const open = await download(['Reinigungsfirma prüfen']);
  expect(open.AKTs[0]).toMatchObject({ typ: 'Qs', df: true });

  told.length = 0;
  await upload(open, 'data:image/png;base64,AA==');
  expect(told).toEqual(['1 Eintrag ist hochgeladen.']);
  expect([await sql('SELECT id FROM vrk_audits'), await sql('SELECT id FROM vrk_pakete')]).toEqual([
    [],
    [],
  ]);
  const signed = server.rows('server_signatures' as never) as { kind: string }[];
  // The one signature is stored twice, first for the activity and then for its check.
  expect(signed.map(({ kind }) => kind)).toEqual(['akt', 'qs']);
});
