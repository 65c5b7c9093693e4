import { TestBed } from '@angular/core/testing';

import { createObjekt } from '../../app/pages/da/daobjekte/objekte-data';
import { DbService } from '../../app/services/db/db.service';
import { CheckOut } from '../../app/services/places/collection/check-out.service';
import { ObjectSync } from '../../app/services/places/collection/object-sync.service';
import { ObjectUpload } from '../../app/services/places/collection/object-upload.service';
import { ObjectCache } from '../../app/services/places/objects';
import { sends } from '../sending';
import type { Simulation, Step, Steps } from '../simulation';
import { sendPlaces } from './places';

interface Objekt {
  readonly id: number;
  readonly kurzname: string;
}

const objects = (sim: Simulation, which: string) =>
  sim.device.rows<Objekt>(`SELECT id, kurzname FROM vrk_objekte WHERE ${which} ORDER BY id`);

/** For data collection, mostly the object with the places of this run. */
const takeOut: Step = async (sim) => {
  const free = await objects(sim, 'in_bearbeitung = 0');
  const own = free.filter(({ kurzname }) => /r\d+x/.test(kurzname));
  if (!free.length) return;
  const chosen = sim.random.pick(own.length && sim.random.chance(0.8) ? own : free);
  // one that holds work would have to wait
  if (sim.random.chance(0.6)) await sendPlaces(sim);
  sim.note(`  takes out ${chosen.id} ${chosen.kurzname}`);
  await sim.survives(async () => {
    const service = TestBed.inject(CheckOut);
    const waiting = await service.prepare();
    if (!waiting || waiting.has(chosen.id)) return sim.note('  which has to wait');
    sim.note(`  out: ${await service.checkOut([chosen])}`);
  });
};

const create: Step = (sim) =>
  sim.enters(async (draft) => {
    const { nr } = sim.book.record('objekte');
    const { kurzname } = await draft.fill('objekte', nr, 0, ['kurzname']);
    await createObjekt(TestBed.inject(DbService), kurzname, sim.device.userId);
    await TestBed.inject(ObjectCache).getObjekteArray();
    return true;
  });

async function send(sim: Simulation, { id, kurzname }: Objekt) {
  sim.note(`  uploads object ${id} ${kurzname}`);
  await sends(sim, [{ name: kurzname }], () => TestBed.inject(ObjectUpload).upload(id));
}

const upload: Step = async (sim) => {
  const out = await objects(sim, 'in_bearbeitung = 1');
  if (out.length) await send(sim, sim.random.pick(out));
};

export const sendObjects: Step = async (sim) => {
  for (const each of await objects(sim, 'in_bearbeitung = 1')) await send(sim, each);
};

const synchronise: Step = (sim) => sim.survives(() => TestBed.inject(ObjectSync).synchronisieren());

export const OBJECT_STEPS: Steps = {
  takeOut: [4, takeOut],
  createObject: [2, create],
  uploadObject: [6, upload],
  synchronise: [2, synchronise],
};
