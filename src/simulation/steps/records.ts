import { TestBed } from '@angular/core/testing';

import { meterDownload } from '../../app/pages/en/en-download';
import { METER_STOCK } from '../../app/pages/en/en-stock';
import { equipmentDownload } from '../../app/pages/eq/eq-download';
import { EQUIPMENT_STOCK } from '../../app/pages/eq/eq-stock';
import { AccountDownload } from '../../app/pages/home/account/download/account-download.service';
import { leftPhotos, makeDue } from '../../app/pages/home/account/unsent/left-photos';
import { mglDownload } from '../../app/pages/mst/mgl/mgl-download';
import { mnDownload } from '../../app/pages/mst/mn/mn-download';
import { stoDownload } from '../../app/pages/mst/sto/sto-download';
import { ticketDownload } from '../../app/pages/mst/ticket/ticket-download';
import { KindUpload } from '../../app/pages/record/kind-upload.service';
import { DbService } from '../../app/services/db/db.service';
import { ElementDeletion } from '../../app/services/elements/delete.service';
import type { ModuleKind } from '../../app/services/elements/kinds';
import { saveReadings, storedMeter } from '../../app/services/meters/meters';
import { contradictions, newReading, readingsIn } from '../../app/services/meters/readings';
import { PictureUpload } from '../../app/services/pictures/picture-upload';
import { DownloadRoad } from '../../app/services/transfer/download/download-road.service';
import type { DownloadKind } from '../../app/services/transfer/download/download-search';
import { Stock } from '../../app/services/transfer/download/stock.service';
import { recordsIn, textsIn } from '../book';
import { saveForm, type Spot } from '../forms';
import { columnsOf } from '../kinds';
import { sends } from '../sending';
import type { Copy, Simulation, Step, Steps } from '../simulation';
import { takePhoto } from './photos';

/** What goes up record by record, each with its way here. */
const DOWNLOADS: Readonly<Record<ModuleKind, () => object>> = {
  stoerungen: stoDownload,
  mangel: mglDownload,
  ticket: ticketDownload,
  massnahmen: mnDownload,
  equipment: () => equipmentDownload(() => 0),
  energie: () => meterDownload({ info: () => 0, act: () => 0 }),
};
const KINDS = Object.keys(DOWNLOADS) as ModuleKind[];

/** A room or an installation, often one that is new here. */
export async function somewhere(sim: Simulation): Promise<Spot> {
  const places = (which: string) =>
    sim.device.rows<Spot>(
      `SELECT objekt_id, id AS raum_id, 0 AS anlage_id FROM vrk_raumbuch
          WHERE geschoss > 0 AND ${which}
        UNION ALL SELECT objekt_id, 0, id FROM vrk_anlagen WHERE ${which} ORDER BY 2, 3`,
    );
  const fresh = await places('online_id = 0');
  return sim.random.pick(fresh.length && sim.random.chance(0.5) ? fresh : await places('true'));
}

/** A kind of which there is something, with all of it. */
export async function some(
  sim: Simulation,
  read: (kind: ModuleKind) => Promise<Copy[]> | Copy[],
): Promise<[ModuleKind, Copy[]] | undefined> {
  const all: [ModuleKind, Copy[]][] = [];
  for (const kind of KINDS) all.push([kind, await read(kind)]);
  const filled = all.filter(([, copies]) => copies.length);
  return filled.length ? sim.random.pick(filled) : undefined;
}

const create: Step = async (sim) => {
  const kind = sim.random.pick(KINDS);
  const { nr } = sim.book.record(kind);
  const [name, ...others] = columnsOf(kind);
  const columns = [name, ...others.filter(() => sim.random.chance(0.5))];
  const spot = await somewhere(sim);
  await sim.enters(async (draft) =>
    saveForm(kind, 0, await draft.fill(kind, nr, 0, columns), spot),
  );
};

/** Writes something new, or empties all but the name. */
const change =
  (empties: boolean): Step =>
  async (sim) => {
    const found = await some(sim, (kind) => sim.here(kind));
    if (!found) return;
    const [kind, copies] = found;
    const { id, name } = sim.random.pick(copies);
    const all = columnsOf(kind);
    const columns = empties ? all.slice(1) : sim.random.some(all, 2);
    await sim.enters(async (draft) =>
      saveForm(kind, id, await draft.fill(kind, recordsIn(name)[0], id, columns, empties)),
    );
  };

/** Equipment is carried into a room of the book. */
const carry: Step = async (sim) => {
  const [item] = sim.random.some(await sim.here('equipment'), 1);
  const [room] = sim.random.some(await sim.here('raeume', 'T.geschoss > 0'), 1);
  if (!item || !room) return;
  const sql = 'SELECT id AS raum_id, objekt_id FROM vrk_raumbuch WHERE id = ?';
  const [spot] = await sim.device.rows<Spot>(sql, room.id);
  const nr = recordsIn(item.name)[0];
  await sim.enters(async (draft) => {
    const texts = await draft.fill('equipment', nr, item.id, ['bezeichnung']);
    sim.note(`  carries it to ${JSON.stringify(spot)}`);
    return saveForm('equipment', item.id, texts, spot);
  });
};

const photo: Step = async (sim) => {
  const found = await some(sim, (kind) => (kind === 'energie' ? [] : sim.here(kind)));
  if (found) await takePhoto(sim, found[0], sim.random.pick(found[1]));
};

/** Lists offer it for what is new. */
const remove: Step = async (sim) => {
  const found = await some(sim, (kind) => sim.here(kind, 'coalesce(T.online_id, 0) = 0'));
  if (!found) return;
  const [kind, copies] = found;
  const copy = sim.random.pick(copies);
  if (kind !== 'energie' && sim.random.chance(0.5)) await takePhoto(sim, kind, copy);
  await deletes(sim, [copy], () => TestBed.inject(ElementDeletion).deleteRecords(kind, [copy.id]));
};

/** The user agrees that what only this device has of them is gone. */
export async function deletes(
  sim: Simulation,
  copies: readonly Copy[],
  work: () => Promise<unknown>,
) {
  const nrs = copies.map(({ name }) => recordsIn(name)[0]);
  sim.note(`  deletes ${namesOf(copies)}`);
  await sim.givesUp(nrs, 'deleted here');
  sim.book.giveUpPlaces(nrs, 'deleted here');
  await sim.survives(work);
}

export const namesOf = (copies: readonly { id: number; name: string }[]) =>
  copies.map(({ id, name }) => `${id} ${name}`).join(', ');

/** What has a box in its list. */
const sendable = (sim: Simulation, kind: ModuleKind) => {
  if (kind === 'equipment' || kind === 'energie')
    return sim.here(kind, 'NOT (online = 0 AND in_bearbeitung = 0 AND online_id > 0)');
  // the others go up with their checks
  return sim.here(kind, kind === 'massnahmen' ? "T.mn_art = 'Standart'" : 'true');
};

const upload: Step = async (sim) => {
  const found = await some(sim, (kind) => sendable(sim, kind));
  if (!found) return;
  const [kind, copies] = found;
  const chosen = sim.random.some(copies, 6);
  if (sim.random.chance(0.8)) return send(sim, kind, chosen);
  // he goes on with it while it is on its way
  await send(sim, kind, [chosen[0]], chosen[0]);
};

async function send(sim: Simulation, kind: ModuleKind, copies: readonly Copy[], edited?: Copy) {
  sim.note(`  uploads ${kind} ${namesOf(copies)}`);
  const ids = copies.map(({ id }) => id);
  const go = () => TestBed.inject(KindUpload).upload(kind, ids);
  if (!edited) {
    await sends(sim, copies, go);
    return kind === 'energie' ? sim.survives(() => deleteRefused(sim, ids)) : undefined;
  }
  const { id, name } = edited;
  const [column] = columnsOf(kind).slice(-1);
  await sim.enters(async (draft) => {
    let stored = false;
    sim.net.meanwhile = async () => {
      const texts = await draft.fill(kind, recordsIn(name)[0], id, [column]);
      stored = (await saveForm(kind, id, texts)) > 0;
    };
    await go();
    sim.net.meanwhile = undefined;
    return stored;
  });
}

/** Somebody else has read the meters meanwhile: the user deletes his readings that don't fit. */
async function deleteRefused(sim: Simulation, ids: readonly number[]): Promise<void> {
  const db = TestBed.inject(DbService);
  for (const id of ids) {
    const readings = readingsIn((await storedMeter(db, 'id', id))?.verbrauch ?? null)!;
    const refused = contradictions(readings).map(([own]) => own);
    if (!refused.length) continue;
    const texts = refused.flatMap(({ ev_bemerkung }) => textsIn(ev_bemerkung));
    sim.note(`  deletes the refused readings ${texts}`);
    sim.book.agree(texts, [], 'deleted as refused');
    const rest = readings.filter((each) => !refused.includes(each));
    await saveReadings(db, id, JSON.stringify(rest), false);
  }
}

/** All that waits. */
export const sendRecords: Step = async (sim) => {
  for (const kind of KINDS)
    for (const copy of await sendable(sim, kind)) await send(sim, kind, [copy]);
};

const download: Step = async (sim) => {
  const found = await some(sim, (kind) => sim.there(kind));
  if (!found) return;
  const [kind, copies] = found;
  const chosen = sim.random.some(copies, 3);
  sim.note(`  downloads ${kind} ${namesOf(chosen)}`);
  await sim.survives(async () => {
    const make = () => DOWNLOADS[kind]() as DownloadKind;
    const { lock, fetch } = TestBed.runInInjectionContext(make);
    const wanted = chosen.map(({ id, name }) => ({ id, title: name }));
    await TestBed.inject(DownloadRoad).take(lock!, wanted, (free, take) =>
      fetch([free.map(({ id }) => id), []], free as never, take),
    );
  });
};

export const account: Step = (sim) =>
  sim.survives(() => TestBed.inject(AccountDownload).downloaddatenbestand());

const stock: Step = async (sim) => {
  const kind = sim.random.pick([EQUIPMENT_STOCK, METER_STOCK]);
  const all = sim.random.chance(0.7);
  sim.note(`  ${kind.element}: ${all ? 'takes the whole stock' : 'goes online'}`);
  await sim.survives(() => {
    const service = TestBed.inject(Stock);
    return all ? service.download(kind) : service.goOnline(kind);
  });
};

/** A reading, told apart by its remark. */
const read: Step = async (sim) => {
  const meters = await sim.here('energie');
  if (!meters.length) return;
  const { id, name } = sim.random.pick(meters);
  await sim.enters(async (draft) => {
    const db = TestBed.inject(DbService);
    const { verbrauch, e_faktor } = (await storedMeter(db, 'id', id))!;
    const readings = readingsIn(verbrauch)!;
    const bemerkung = draft.write(recordsIn(name)[0], 'verbrauch', '');
    sim.note(`  reads meter ${id} ${name}: ${bemerkung}`);
    const highest = Math.max(0, ...readings.map((each) => Number(each.ev_zaehlerstand) || 0));
    const ablesungdatum = new Date().toISOString();
    const entry = { readmodus: 0, ablesungtext: highest + 10, ablesungdatum, bemerkung } as const;
    const reading = newReading(readings, entry, e_faktor);
    if ('refused' in reading) return sim.note(`  ${reading.refused}`);
    return saveReadings(db, id, JSON.stringify([...readings, reading]), true);
  });
};

/** From the settings: photos that no upload takes along. */
export const sendPhotos: Step = (sim) =>
  sim.survives(async () => {
    const db = TestBed.inject(DbService);
    const ids = (await leftPhotos(db)).map(({ id }) => id);
    if (!ids.length) return;
    await makeDue(db, ids);
    const sent = TestBed.inject(PictureUpload).nurbilderhochladen(ids);
    await sent.catch((error) => sim.note(`  ${error}`));
  });

export const RECORD_STEPS: Steps = {
  create: [10, create],
  change: [10, change(false)],
  empty: [3, change(true)],
  carry: [2, carry],
  photo: [6, photo],
  remove: [2, remove],
  upload: [14, upload],
  download: [10, download],
  account: [2, account],
  stock: [2, stock],
  read: [4, read],
  sendPhotos: [1, sendPhotos],
};
