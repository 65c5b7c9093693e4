import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';

import { templatesOf } from '../../app/pages/evaluation/create/templates';
import { variants } from '../../app/pages/evaluation/create/variants';
import { select } from '../../app/pages/list/rows/selection';
import { createCheck } from '../../app/pages/qc/create/create-check';
import { loadQC, normalCheck, specialCheck } from '../../app/pages/qc/qc-check';
import { qcDownload } from '../../app/pages/qc/transfer/qc-download';
import { QuickCheckUpload } from '../../app/pages/qc/transfer/quick-check-upload.service';
import { qsDownload } from '../../app/pages/qs/transfer/qs-download';
import { ServiceCheckUpload } from '../../app/pages/qs/transfer/service-check-upload.service';
import { AssessmentUpload } from '../../app/pages/zb/transfer/assessment-upload.service';
import { zbDownload } from '../../app/pages/zb/transfer/zb-download';
import { DbService } from '../../app/services/db/db.service';
import { makeAnswers, picturesOf, saveAnswer } from '../../app/services/evaluation/answers/answers';
import { countPhotos } from '../../app/services/evaluation/answers/photo-count';
import { treeTexts } from '../../app/services/evaluation/tree/element-tree';
import { elementsIn, readElement } from '../../app/services/evaluation/walk/element-check';
import type { PictureOwner } from '../../app/services/pictures/kinds';
import {
  type DownloadKind,
  DownloadSearch,
} from '../../app/services/transfer/download/download-search';
import { CheckDeletion } from '../../app/services/transfer/evaluations/check-deletion.service';
import { recordsIn } from '../book';
import { saveForm, type Spot } from '../forms';
import { kindOf } from '../kinds';
import { sends } from '../sending';
import type { Copy, Simulation, Step, Steps } from '../simulation';
import { photograph } from './photos';
import { deletes, namesOf, somewhere } from './records';

const CHECKS = {
  quickcheck: [qcDownload, (ids) => TestBed.inject(QuickCheckUpload).upload(ids)],
  servicecheck: [qsDownload, (ids) => TestBed.inject(ServiceCheckUpload).upload(ids, false)],
  zustandsbewertung: [zbDownload, (ids) => TestBed.inject(AssessmentUpload).upload(ids)],
} satisfies Record<string, [() => object, (ids: readonly number[]) => Promise<unknown>]>;
type Check = keyof typeof CHECKS;
const KINDS = Object.keys(CHECKS) as Check[];

/** Searches and takes some of what is found. */
export async function searchAndTake(sim: Simulation, make: () => object, most: number) {
  await sim.survives(async () => {
    const search = TestBed.runInInjectionContext(() => new DownloadSearch(make() as DownloadKind));
    await search.find();
    // the first time may only have opened its fields
    if (!search.answered()) await search.find();
    const chosen = sim.random.some(search.rows(), most);
    sim.note(`  downloads ${chosen.map(({ id, title }) => `${id} ${title}`).join(', ')}`);
    if (!chosen.length) return;
    select(search.rows, true, chosen);
    await search.download();
  });
}

const download: Step = (sim) => searchAndTake(sim, CHECKS[sim.random.pick(KINDS)][0], 2);

const create: Step = async (sim) => {
  const { random, book } = sim;
  const { nr } = book.record('quickcheck');
  const { objekt_id } = await somewhere(sim);
  await sim.enters(async (draft) => {
    const db = TestBed.inject(DbService);
    const { bezeichnung } = await draft.fill('quickcheck', nr, 0, ['bezeichnung']);
    const check = {
      ...{ objekt_id, objekt: '', bezeichnung, begleiter: '' },
      ...{ vertragshalter: 0, annahmezahl: 0, user_id: sim.device.userId, bewertungohnenull: 0 },
      typ: 'raum',
    } as const;
    const template = random.pick(await templatesOf(db, sim.device.userId));
    const variant = random.pick(await variants(db));
    return createCheck(db, check, { template, variant, sample: random.chance(0.3) ? 3 : 0 });
  });
};

/** Those that can be opened: of the others something waits though the server has them. */
async function opened(sim: Simulation): Promise<[Check, Copy] | undefined> {
  const kind = sim.random.pick(KINDS);
  const copies = await sim.here(kind, 'coalesce(T.online_id, 0) >= 0');
  return copies.length ? [kind, sim.random.pick(copies)] : undefined;
}

const answer: Step = async (sim) => {
  const found = await opened(sim);
  if (!found) return;
  const [kind, copy] = found;
  await (kind === 'quickcheck' ? answerQuickCheck(sim, copy) : answerStored(sim, kind, copy));
};

/** With a photo now and then. */
async function answerQuickCheck(sim: Simulation, { id, name }: Copy): Promise<void> {
  const [nr] = recordsIn(name);
  let owner: PictureOwner | undefined;
  await sim.enters(async (draft) => {
    const db = TestBed.inject(DbService);
    const check = (await loadQC(db, id))!;
    const words = treeTexts(TestBed.inject(TranslateService));
    const category = [...check.categories].find(({ level }) => Number(level) === 3);
    const element = check.row.special
      ? specialCheck(check, words)
      : normalCheck(check, words, () => Number(category?.id ?? 0));
    const elements = elementsIn(await element.readTree(db)).slice(0, 4);
    const shown = elements.length && (await readElement(db, element, sim.random.pick(elements)));
    if (!shown || !shown.fragen.length) return false;
    const { evaluated, fragen } = shown;
    const frage = sim.random.pick(fragen.slice(0, 3));
    const bemerkung = draft.write(nr, 'bemerkung', frage.bemerkung);
    sim.note(`  answers in ${id} ${name}: ${bemerkung}`);
    await makeAnswers(db, evaluated, fragen);
    await saveAnswer(db, evaluated, { ...frage, bemerkung, jein: 'ja', punkte: 1 });
    owner = picturesOf(evaluated, frage);
    return true;
  });
  const of = owner;
  if (of && sim.random.chance(0.3))
    await photograph(sim, nr, of, (pictures) =>
      countPhotos(TestBed.inject(DbService), of, pictures.length, false),
    );
}

/** Another remark on an answer that came with the check. */
async function answerStored(sim: Simulation, kind: Check, { id, name }: Copy): Promise<void> {
  const rows: { table: string; row: number; bemerkung: string }[] = [];
  for (const select of kindOf(kind).answers!) {
    const table = / FROM (\w+)/.exec(select)![1];
    const sql = select
      .replace('bemerkung', `'${table}' AS "table", rowid AS row, bemerkung`)
      .replace(/T\.\w+/, '?');
    rows.push(...(await sim.device.rows<(typeof rows)[0]>(`${sql} ORDER BY rowid`, id)));
  }
  if (!rows.length) return;
  const { table, row, bemerkung } = sim.random.pick(rows);
  await sim.enters(async (draft) => {
    const text = draft.write(recordsIn(name)[0], 'bemerkung', bemerkung);
    sim.note(`  answers in ${kind} ${id} ${name}: ${table} ${row} ${text}`);
    const sql = `UPDATE ${table} SET bemerkung = ?, jein = 'ja', punkte = 1 WHERE rowid = ?`;
    return TestBed.inject(DbService).query({ sql, parameters: [text, row] });
  });
}

/** What is found in a check goes up with it. */
const find: Step = async (sim) => {
  const found = await opened(sim);
  if (found) await findIn(sim, ...found, found[0] === 'quickcheck' ? 3 : 2);
};

export async function findIn(
  sim: Simulation,
  kind: NonNullable<Spot['within']>['kind'],
  { id, name }: Copy,
  kinds: number,
): Promise<void> {
  const record = sim.random.pick((['mangel', 'massnahmen', 'stoerungen'] as const).slice(0, kinds));
  const known = sim.book.record(record);
  if (kind !== 'akt') [known.within] = recordsIn(name);
  sim.note(`  finds something in ${kind} ${id} ${name}`);
  const spot = { ...(await somewhere(sim)), within: { kind, id } };
  await sim.enters(async (draft) =>
    saveForm(record, 0, await draft.fill(record, known.nr, 0, [kindOf(record).name]), spot),
  );
}

const send = (sim: Simulation, kind: Check, copies: readonly Copy[]) => {
  sim.note(`  uploads ${kind} ${namesOf(copies)}`);
  return sends(sim, copies, () => CHECKS[kind][1](copies.map(({ id }) => id)));
};

/** One goes up from a page that lies over another one. */
export async function sendOver(sim: Simulation): Promise<void> {
  const kind = sim.random.pick(KINDS);
  const [copy] = sim.random.some(await sim.here(kind), 1);
  if (!copy) return;
  sim.note(`  uploads ${kind} ${copy.id} ${copy.name} meanwhile`);
  await CHECKS[kind][1]([copy.id]);
}

const upload: Step = async (sim) => {
  const kind = sim.random.pick(KINDS);
  const copies = sim.random.some(await sim.here(kind), 3);
  if (copies.length) await send(sim, kind, copies);
};

export const sendChecks: Step = async (sim) => {
  for (const kind of KINDS) for (const copy of await sim.here(kind)) await send(sim, kind, [copy]);
};

/** New ones, with all that was found in them. */
const remove: Step = async (sim) => {
  const fresh = await sim.here('quickcheck', 'coalesce(T.online_id, 0) = 0 AND T.id >= 1000000');
  if (!fresh.length) return;
  const copy = sim.random.pick(fresh);
  const [nr] = recordsIn(copy.name);
  const found = [...sim.book.records.values()].filter(({ within }) => within === nr);
  const below = await Promise.all(found.map(async (each) => (await sim.both(each.nr)).here));
  const work = () => TestBed.inject(CheckDeletion).delQC([copy.id]);
  await deletes(sim, [copy, ...below.flat()], work);
};

export const CHECK_STEPS: Steps = {
  downloadCheck: [6, download],
  createCheck: [3, create],
  answerCheck: [14, answer],
  findInCheck: [6, find],
  uploadCheck: [9, upload],
  removeCheck: [1, remove],
};
