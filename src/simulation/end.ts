import { readingsIn } from '../app/services/meters/readings';
import { LOCK_KINDS } from '../app/services/elements/lock-kinds';
import type { Picture } from '../app/services/pictures/queue';
import { type Known, textsIn } from './book';
import { kindOf } from './kinds';
import { type Simulation, textsOf } from './simulation';
import { sendActivities } from './steps/activities';
import { sendChecks } from './steps/checks';
import { issuedThere } from './steps/keys';
import { sendObjects } from './steps/objects';
import { release } from './steps/others';
import { sendPlaces } from './steps/places';
import { account, sendPhotos, sendRecords } from './steps/records';

const ROUNDS = 5;

/** All works again, and the user uploads until nothing waits. */
export async function sendAll(sim: Simulation): Promise<void> {
  sim.note('all works again, and everything goes up');
  sim.settling = true;
  sim.net.faults.clear();
  sim.net.down = false;
  for (const device of sim.devices) await device.fill(false);
  await release(sim);
  let waiting: readonly string[] = ['all'];
  for (let round = 0; waiting.length && round < ROUNDS; round++) {
    waiting = [];
    for (const device of sim.devices) {
      await sim.restart(device);
      waiting = [...waiting, ...(await sendWaiting(sim))];
    }
  }
  for (const each of waiting) sim.problems.push(`WAITS after all uploads: ${each}`);
  for (const device of sim.devices) {
    await sim.restart(device);
    // the settings say that empty new buildings and floors wait for the next download
    const isNew = 'coalesce(T.online_id, 0) = 0';
    const empty = [...(await sim.here('gebaeude', isNew)), ...(await sim.here('raeume', isNew))];
    if (empty.length) await account(sim);
    // ends the locks that nothing needs
    await sim.restart();
  }
}

/** Completes with what there was on this device. */
async function sendWaiting(sim: Simulation): Promise<string[]> {
  const begin = sim.log.length;
  for (const send of [sendObjects, sendActivities, sendChecks, sendRecords, sendPlaces])
    await send(sim);
  const photos = await sim.device.rows<Picture>('SELECT * FROM bilder_protokoll');
  const sent = sim.log.slice(begin).filter((line) => line.startsWith('  uploads'));
  await sendPhotos(sim);
  return [...sent, ...photos.map(({ pfad, fname }) => `photo ${pfad} ${fname}`)];
}

/** What the book says and the server doesn't. */
export async function compare(sim: Simulation): Promise<readonly string[]> {
  const found = [...sim.problems];
  for (const known of sim.book.records.values()) found.push(...(await compareRecord(sim, known)));
  for (const photo of sim.book.photos) found.push(...(await comparePhoto(sim, photo)));
  for (const issue of sim.issues) {
    const count = issuedThere(sim, issue);
    if (count > 1) found.push(`TWICE issue of a key: ${issue.remark}`);
    if (issue.saved && !count) found.push(`LOST issue of a key: ${issue.remark}`);
  }
  return [...found, ...(await locksLeft(sim))];
}

async function compareRecord(sim: Simulation, { nr, kind, doubled, deleted, within }: Known) {
  const { book } = sim;
  const found: string[] = [];
  const { there } = await sim.both(nr);
  const here = await Promise.all(sim.devices.map(async (each) => (await sim.both(nr, each)).here));
  const texts = { here: textsOf(here.flat()), there: textsOf(there) };
  const own = [...book.entries.values()].filter(({ record }) => record === nr);
  const all = own.map(({ text }) => text);
  for (const { text, column, by } of book.lost(all, [...texts.here, ...texts.there]))
    found.push(`LOST ${kind} r${nr}: ${column} ${text} by ${by}`);
  if (deleted || doubled) return found;
  for (const { text, column } of book.lost(texts.here, texts.there))
    found.push(`STUCK ${kind} r${nr}: ${column} ${text} never goes up`);
  for (const { text, column } of own.filter(
    ({ text, emptied }) => emptied && texts.there.includes(text),
  ))
    found.push(`BACK ${kind} r${nr}: ${column} ${text}, which the user has emptied`);
  if (there.length > 1) found.push(`TWICE ${kind} r${nr}: ${there.map(({ id }) => id)}`);
  for (const copies of here)
    if (copies.length > 1) found.push(`TWICE HERE ${kind} r${nr}: ${copies.map(({ id }) => id)}`);
  if (kind === 'energie') for (const { id } of there) found.push(...wrongReadings(sim, nr, id));
  for (const { id } of there) found.push(...misplaced(sim, nr, kind, id));
  if (within && kind !== 'stoerungen') found.push(...(await astray(sim, nr, kind, within)));
  return found;
}

/** What names a room, or a floor. */
const LYING: Readonly<Record<string, string>> = {
  raeume: 'geschoss',
  ...Object.fromEntries(
    ['anlagen', 'equipment', 'energie', 'stoerungen', 'mangel'].map((kind) => [kind, 'raum_id']),
  ),
};

/** It has to be there, and in the same object. */
function misplaced(sim: Simulation, nr: number, kind: string, id: number): string[] {
  const column = LYING[kind];
  if (!column) return [];
  const sql = `SELECT ${column} AS place FROM ${kindOf(kind).table} AS T
    WHERE id = ? AND ${column} > 0
      AND objekt_id IS NOT (SELECT objekt_id FROM vrk_raumbuch AS R WHERE R.id = T.${column})`;
  const rows = sim.net.rows<{ place: number }>(sql, id);
  return rows.map(({ place }) => `ASTRAY ${kind} r${nr}: ${place} isn't in its object`);
}

/** What was used counts once, whoever has read the meter. */
function wrongReadings(sim: Simulation, nr: number, id: number): string[] {
  const sql = 'SELECT verbrauch FROM vrk_energie WHERE id = ?';
  const [{ verbrauch }] = sim.net.rows<{ verbrauch: string }>(sql, id);
  const found: string[] = [];
  const seen = new Set<string>();
  let before = 0;
  for (const { ev_bemerkung, ev_zaehlerstand, dif } of readingsIn(verbrauch) ?? []) {
    const [text] = textsIn(ev_bemerkung);
    const used = Number(ev_zaehlerstand) - before;
    if (text && seen.has(text)) found.push(`TWICE energie r${nr}: reading ${text}`);
    else if (text && Math.abs(Number(dif) - used) > 0.01)
      found.push(`MISCOUNTED energie r${nr}: reading ${text} counts ${dif}, not ${used}`);
    seen.add(text);
    before = Math.max(before, Number(ev_zaehlerstand));
  }
  return found;
}

/** Measures and defects name their check by the server's id. */
async function astray(sim: Simulation, nr: number, kind: string, within: number) {
  const columns = { quickcheck: 'qc_id', servicecheck: 'qs_id', zustandsbewertung: 'zb_id' };
  const ofCheck = columns[sim.book.records.get(within)!.kind as keyof typeof columns];
  const column = { massnahmen: 'aid', mangel: ofCheck }[kind];
  const checks = (await sim.both(within)).there.map(({ id }) => id);
  return (await sim.both(nr)).there.flatMap(({ id }) => {
    const sql = `SELECT ${column} AS check_id FROM ${kindOf(kind).table} WHERE id = ?`;
    const [{ check_id }] = sim.net.rows<{ check_id: number }>(sql, id);
    return !checks.length || checks.includes(check_id)
      ? []
      : [`ASTRAY ${kind} r${nr}: in check ${check_id}, not ${checks}`];
  });
}

async function comparePhoto(
  sim: Simulation,
  { name, record, by, stored, agreed }: Simulation['book']['photos'][0],
) {
  const sent = sim.net.rows<{ kette: string }>(
    'SELECT kette FROM server_photos WHERE name = ?',
    name,
  );
  if (!stored || agreed) return [];
  const what = `${name} of ${sim.book.records.get(record)!.kind} r${record}`;
  if (!sent.length) {
    const device = sim.devices.find((each) => each.name === by)!;
    const queued = await device.rows('SELECT 1 FROM bilder_protokoll WHERE fname = ?', name);
    return [`${queued.length ? 'STUCK' : 'LOST'} photo ${what}`];
  }
  if (sent.length > 1 && !sim.net.unclearPhotos.has(name)) return [`TWICE photo ${what}`];
  const owners = (await sim.both(record)).there.map(({ id }) => id);
  return sent.flatMap(({ kette }) => {
    // that of a task names its activity behind it
    const owner = Number(kette.split('_')[kette.startsWith('txbilder') ? 3 : 2]);
    return !owners.length || owners.includes(owner)
      ? []
      : [`ASTRAY photo ${what}: ${kette}, not ${owners}`];
  });
}

/** What the users of these devices keep from others though they need it no more. */
async function locksLeft(sim: Simulation): Promise<string[]> {
  const found: string[] = [];
  const locks = sim.net.rows<{ kind: keyof typeof LOCK_KINDS; record_id: number; user_id: number }>(
    'SELECT * FROM server_locks WHERE user_id IN (1, 2)',
  );
  for (const { kind, record_id, user_id } of locks) {
    const needed = `SELECT 1 WHERE ? IN (${LOCK_KINDS[kind].needed})`;
    const own = sim.devices.filter(({ userId }) => userId === user_id);
    const rows = await Promise.all(own.map((each) => each.rows(needed, record_id)));
    if (!rows.flat().length) found.push(`LOCKED ${kind} ${record_id}`);
  }
  return found;
}
