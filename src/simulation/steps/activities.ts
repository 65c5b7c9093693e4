import { TestBed } from '@angular/core/testing';

import { loadActivities } from '../../app/pages/akt/akt-items';
import { keepAnswers, openElement } from '../../app/pages/akt/task/stored-answers';
import { loadTask } from '../../app/pages/akt/task/task-data';
import { aktDownload } from '../../app/pages/akt/transfer/akt-download';
import { AktUpload } from '../../app/pages/akt/transfer/akt-upload.service';
import { DbService } from '../../app/services/db/db.service';
import type { PictureOwner } from '../../app/services/pictures/kinds';
import { recordsIn } from '../book';
import { sends } from '../sending';
import type { Simulation, Step, Steps } from '../simulation';
import { findIn, searchAndTake } from './checks';
import { photograph } from './photos';

const answer: Step = async (sim) => {
  const tasks = await sim.here('akt', "T.akt_reftyp = 'tk'");
  if (!tasks.length) return;
  const { id, name } = sim.random.pick(tasks);
  const [nr] = recordsIn(name);
  let owner: PictureOwner | undefined;
  await sim.enters(async (draft) => {
    const db = TestBed.inject(DbService);
    const task = await loadTask(db, id);
    if (!task?.secuency.length) return false;
    const element = sim.random.pick(task.secuency.slice(0, 4));
    const row = sim.random.pick((await openElement(db, task, element)).slice(0, 3));
    if (!row) return false;
    const txq_bemerkung = draft.write(nr, 'txq_bemerkung', row.txq_bemerkung);
    sim.note(`  answers in ${id} ${name}: ${txq_bemerkung}`);
    const { txq_quest_id } = row;
    await keepAnswers(db, task, element, [{ txq_quest_id, txq_value: '1', txq_bemerkung }]);
    owner = {
      pfad: 'txbilder',
      id: txq_quest_id!,
      onlineid: task.tx_id,
      objekt_id: id,
      itemid: element.rid,
      part: element.typ === 'teil',
    };
    return true;
  });
  if (owner && sim.random.chance(0.3)) await photograph(sim, nr, owner, async () => undefined);
};

const find: Step = async (sim) => {
  const [copy] = sim.random.some(await sim.here('akt'), 1);
  if (copy) await findIn(sim, 'akt', copy, 1);
};

async function send(sim: Simulation, part: number): Promise<void> {
  if (!(await sim.here('akt')).length) return;
  const { AKTs, RM } = await loadActivities(TestBed.inject(DbService));
  const ticked = <T>(list: readonly T[]) => list.filter(() => sim.random.chance(part));
  const tours = ticked(RM).map((tour) => ({ ...tour, rma_besch: 'x', rma_begr: 'x' }));
  const items = [...ticked(AKTs), ...tours.flatMap(({ members }) => members)];
  if (!items.length) return;
  sim.note(`  uploads ${items.map(({ id, name, typ }) => `${id} ${name} ${typ}`).join(', ')}`);
  await sends(sim, items, () =>
    TestBed.inject(AktUpload).upload({ items, tours, signatureImage: '' }),
  );
}

export const sendActivities: Step = (sim) => send(sim, 1);

export const ACTIVITY_STEPS: Steps = {
  downloadActivities: [6, (sim) => searchAndTake(sim, aktDownload, 4)],
  answerTask: [10, answer],
  findInActivity: [4, find],
  uploadActivities: [6, (sim) => send(sim, 0.4)],
};
