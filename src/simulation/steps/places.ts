import { TestBed } from '@angular/core/testing';

import { loadSpez, saveSpez } from '../../app/components/spezifikationen/spez-data';
import { ANLAGE, BAUTEIL } from '../../app/pages/anlagen/kinds';
import { DA_ANLAGE, DA_BAUTEIL, DA_RAUM } from '../../app/pages/da/forms/kinds';
import { RAUM } from '../../app/pages/raeume/kinds';
import type { FormRecord, RecordKind } from '../../app/pages/record/record-kind';
import {
  newRecord,
  type OpenedRecord,
  openRecord,
  renumbered,
  storePlace,
} from '../../app/pages/register/record-data';
import { Back } from '../../app/services/back/back.service';
import { DbService } from '../../app/services/db/db.service';
import { ElementDeletion } from '../../app/services/elements/delete.service';
import { OBJECT_OF, OUT } from '../../app/services/elements/upload-state';
import { createBuilding, createFloor } from '../../app/services/places/create';
import { NOWHERE, type Place } from '../../app/services/places/place';
import { ChangeMarks } from '../../app/services/places/register/change-marks.service';
import { RecordRefresh } from '../../app/services/places/register/record-refresh.service';
import { RecordUpload } from '../../app/services/places/register/record-upload.service';
import { NewIds } from '../../app/services/places/sync/new-ids.service';
import { recordsIn } from '../book';
import { columnsOf, FIELD, kindOf } from '../kinds';
import { sends } from '../sending';
import type { Copy, Simulation, Step, Steps } from '../simulation';
import { sendOver } from './checks';
import { changeThere } from './others';
import { takePhoto } from './photos';
import { deletes, namesOf } from './records';

/** The form of each register, and the one in an object that is out, where more can be changed. */
const FORMS = {
  raeume: [RAUM, DA_RAUM],
  anlagen: [ANLAGE, DA_ANLAGE],
  teile: [BAUTEIL, DA_BAUTEIL],
} satisfies Record<string, [object, object]>;
type Register = keyof typeof FORMS;
const REGISTERS = Object.keys(FORMS) as Register[];

const NO_FLOOR = { raeume: 'T.geschoss > 0', anlagen: 'true', teile: 'true' };

async function isOut(sim: Simulation, kind: Register, id: number): Promise<boolean> {
  const { table } = kindOf(kind);
  const sql = `SELECT 1 FROM ${table} WHERE id = ? AND ${OBJECT_OF[kind]} IN ${OUT}`;
  return (await sim.device.rows(sql, id)).length > 0;
}

async function save(
  kind: Register,
  out: boolean,
  opened: OpenedRecord,
  { [FIELD]: value, ...texts }: Readonly<Record<string, string>>,
): Promise<number> {
  const db = TestBed.inject(DbService);
  const { id } = opened.record;
  const fields = await loadSpez(db, kind, id, `${kindOf(kind).field}`);
  if (value !== undefined) fields[0].value = value;
  const record = { ...opened.record, ...texts } as FormRecord;
  const form = FORMS[kind][out ? 1 : 0] as RecordKind;
  const stored = await storePlace(db, form, { ...opened, record }, (target, tx) =>
    saveSpez(tx, kind, fields, id, target),
  );
  // nobody waits for it
  if (stored) void TestBed.inject(ChangeMarks).lock();
  return stored;
}

/** A place that its register shows, if it can be edited: it comes anew from the server before. */
async function opens(sim: Simulation, kind: Register, id: number): Promise<boolean> {
  if (await isOut(sim, kind, id)) return true;
  // a component comes with its installation
  const sql = 'SELECT anlage_id FROM vrk_anlagen_teile WHERE id = ?';
  const owners = kind === 'teile' ? await sim.device.rows<{ anlage_id: number }>(sql, id) : [];
  const { state } = await TestBed.inject(RecordRefresh).refresh(
    kind === 'raeume' ? 'raeume' : 'anlagen',
    owners.at(0)?.anlage_id ?? id,
  );
  if (state !== 'free') sim.note(`  ${state}`);
  return ['free', 'offline', 'failed'].includes(state);
}

async function somePlace(sim: Simulation, which = 'true'): Promise<[Register, Copy] | undefined> {
  const kind = sim.random.pick(REGISTERS);
  const copies = await sim.here(kind, `${NO_FLOOR[kind]} AND ${which}`);
  return copies.length ? [kind, sim.random.pick(copies)] : undefined;
}

interface Change {
  /** A colleague changes the same place while its form is open here. */
  readonly meanwhile?: true;
  /** The form stays open below a page that sends a check, and he changes the place on his second device. */
  readonly below?: true;
  /** All but the name is emptied. */
  readonly empties?: boolean;
  /** It gets another place, where the form offers that. */
  readonly moves?: true;
}

type Room = Place & { readonly tech_id: number; readonly out: 0 | 1 };

const roomsHere = (sim: Simulation, where = 'true') =>
  sim.device.rows<Room>(
    `SELECT R.objekt_id, F.gebaeude AS geb_id, F.id AS etage_id, R.id AS raum_id, R.tech_id,
        R.objekt_id IN ${OUT} AS out
      FROM vrk_raumbuch R JOIN vrk_raumbuch F ON F.id = R.geschoss WHERE ${where} ORDER BY R.id`,
  );

/** What a form offers: everything for a new record, and rooms of its building in an object that is out. */
async function otherPlace(
  sim: Simulation,
  kind: Register,
  out: boolean,
  { record, place }: OpenedRecord,
): Promise<Place | undefined> {
  const inBuilding = `R.objekt_id = ${place.objekt_id} AND F.gebaeude = ${place.geb_id}`;
  if (kind === 'teile' || (out ? kind === 'raeume' : record.online_id > 0)) return undefined;
  const rooms = await roomsHere(sim, `R.online_id > 0 AND ${out ? inBuilding : 'true'}`);
  if (!rooms.length) return undefined;
  const { objekt_id, geb_id, etage_id, raum_id } = sim.random.pick(rooms);
  return { objekt_id, geb_id, etage_id, raum_id };
}

/** Completes with what the form holds when he is back. */
async function leaveOpen(sim: Simulation, kind: Register, form: OpenedRecord) {
  let opened = form;
  const close = TestBed.inject(Back).add({ isForm: () => true });
  const given = TestBed.inject(NewIds).given.subscribe((ids) => {
    opened = renumbered(FORMS[kind][0] as RecordKind, opened, ids);
  });
  await changeThere(sim, 'tablet', kind, opened.record.id);
  await sendOver(sim);
  given.unsubscribe();
  close();
  return opened;
}

const change =
  ({ meanwhile, below, empties = false, moves }: Change): Step =>
  async (sim) => {
    const found = await somePlace(sim, moves && 'coalesce(T.online_id, 0) = 0');
    if (!found) return;
    const [kind, { id, name }] = found;
    const out = await isOut(sim, kind, id);
    // registers don't rename what the server knows
    const all = columnsOf(kind).slice(out && !empties ? 0 : 1);
    const columns = empties ? all : sim.random.some(all, 2);
    await sim.enters(async (draft) => {
      if (!(await opens(sim, kind, id))) return false;
      let opened = await openRecord(TestBed.inject(DbService), FORMS[kind][0] as RecordKind, id);
      if (!opened) return false;
      if (meanwhile) await changeThere(sim, 'colleague', kind, id);
      const texts = await draft.fill(kind, recordsIn(name)[0], id, columns, empties);
      const to = moves && (await otherPlace(sim, kind, out, opened));
      if (to) sim.note(`  moves it to ${JSON.stringify(to)}`);
      if (below) opened = await leaveOpen(sim, kind, opened);
      return save(kind, out, { ...opened, ...(to && { place: to }) }, texts);
    });
  };

const create: Step = async (sim) => {
  const { random, book } = sim;
  const kind = random.pick(REGISTERS);
  // those that were made here can still be moved, with what is in them
  const fresh = await roomsHere(sim, 'R.online_id = 0');
  const rooms = fresh.length && random.chance(0.4) ? fresh : await roomsHere(sim);
  const inside = rooms.filter(({ out }) => out);
  const { tech_id, out, ...room } = random.pick(
    inside.length && random.chance(0.6) ? inside : rooms,
  );
  const owner = kind === 'teile' ? (await sim.here('anlagen')).at(random.below(4)) : undefined;
  if (kind === 'teile' && !owner) return;
  const { nr } = book.record(kind);
  const columns = columnsOf(kind).filter((_, i) => !i || random.chance(0.4));
  const withFloor = kind === 'raeume' && random.chance(0.4);
  const withBuilding = withFloor && random.chance(0.5);
  await sim.enters(async (draft) => {
    const db = TestBed.inject(DbService);
    // the way to a new component leads through the form of its installation
    if (owner && !(await opens(sim, 'anlagen', owner.id))) return false;
    const { objekt_id } = room;
    let { geb_id, etage_id } = room;
    if (withBuilding) {
      const { nr } = book.record('gebaeude');
      const { bezeichnung } = await draft.fill('gebaeude', nr, 0, ['bezeichnung']);
      geb_id = await createBuilding(db, { objekt_id, bezeichnung });
    }
    if (withFloor) {
      const { bezeichnung } = await draft.fill('raeume', book.record('raeume').nr, 0, [
        'bezeichnung',
      ]);
      etage_id = await createFloor(db, { objekt_id, gebaeude: geb_id, bezeichnung });
    }
    const given = { barcode: `B${nr}`, tech_id, ...(owner && { anlage_id: owner.id }) };
    const place = owner ? NOWHERE : { ...room, geb_id, etage_id };
    const made = newRecord(FORMS[kind][0] as RecordKind, place, given);
    const inObject = owner ? await isOut(sim, 'anlagen', owner.id) : out > 0;
    return save(kind, inObject, made, await draft.fill(kind, nr, 0, columns));
  });
};

const photo: Step = async (sim) => {
  const found = await somePlace(sim);
  if (!found) return;
  const [kind, { id }] = found;
  let open = false;
  await sim.survives(async () => (open = await opens(sim, kind, id)));
  const [now] = open ? await sim.here(kind, `T.id = ${id}`) : [];
  if (now) await takePhoto(sim, kind, now);
};

/** What the list of a register shows. */
const marked = (sim: Simulation, kind: 'raeume' | 'anlagen') =>
  sim.device.rows<Copy>(
    `SELECT id, ${kindOf(kind).name} AS name FROM ${kindOf(kind).table} AS T
      WHERE in_bearbeitung = 1 AND archiviert = 0 AND ${NO_FLOOR[kind]} ORDER BY id`,
  );

async function send(sim: Simulation, kind: 'raeume' | 'anlagen', copies: readonly Copy[]) {
  if (!copies.length) return;
  sim.note(`  uploads ${kind} ${namesOf(copies)}`);
  const ids = copies.map(({ id }) => id);
  await sends(sim, copies, () => TestBed.inject(RecordUpload).upload(kind, ids));
}

const upload: Step = async (sim) => {
  const kind = sim.random.pick(['raeume', 'anlagen'] as const);
  await send(sim, kind, sim.random.some(await marked(sim, kind), 4));
};

export const sendPlaces: Step = async (sim) => {
  for (const kind of ['raeume', 'anlagen'] as const)
    for (const copy of await marked(sim, kind)) await send(sim, kind, [copy]);
};

/** Only what is new here can be deleted. */
const remove: Step = async (sim) => {
  const found = await somePlace(sim);
  if (!found || found[1].online_id) return;
  const [kind, copy] = found;
  const parts = kind === 'anlagen' ? await sim.here('teile', `T.anlage_id = ${copy.id}`) : [];
  const work = () => TestBed.inject(ElementDeletion).deletePlaces({ [kind]: [copy.id] });
  await deletes(sim, [copy, ...parts], work);
};

export const PLACE_STEPS: Steps = {
  changePlace: [10, change({})],
  changePlaceLong: [2, change({ meanwhile: true })],
  changePlaceBelow: [3, change({ below: true })],
  emptyPlace: [3, change({ empties: true })],
  movePlace: [5, change({ moves: true })],
  createPlace: [8, create],
  photoOfPlace: [5, photo],
  uploadPlaces: [12, upload],
  removePlace: [2, remove],
};
