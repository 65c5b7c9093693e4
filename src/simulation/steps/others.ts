import type { ModuleKind } from '../../app/services/elements/kinds';
import { newReading, readingsIn } from '../../app/services/meters/readings';
import { type Caller, recordsIn, textsIn } from '../book';
import { columnsOf, FIELD, type KindName, kindOf, PLACE, valueFor, valueOf } from '../kinds';
import { DEVICES } from '../device';
import type { Simulation, Step, Steps } from '../simulation';
import { account, some } from './records';

/** The call that each kind goes up in. */
const SENT: Readonly<Record<KindName, string>> = {
  stoerungen: 'uploadmst',
  mangel: 'uploadmst',
  ticket: 'uploadmst',
  massnahmen: 'uploadmn',
  equipment: 'uploadEq',
  energie: 'uploadEnergie',
  raeume: 'daUpload',
  anlagen: 'daUpload',
  teile: 'daUpload',
  gebaeude: 'daUpload',
  objekte: 'daUpload',
  quickcheck: 'uploadQC',
  zustandsbewertung: 'uploadZB',
  servicecheck: 'uploadqs',
  akt: 'uploadAKT',
};

/** What the call names the kinds that others change too. */
const LISTS = {
  stoerungen: 'sto',
  mangel: 'mgl',
  ticket: 'ticket',
  massnahmen: 'mn',
  equipment: 'eqs',
  energie: 'eqs',
  objekte: 'objektes',
  raeume: 'raume',
  anlagen: 'anlagen',
  teile: 'bauteile',
} satisfies Record<string, string> & Record<ModuleKind, string>;
type Kind = keyof typeof LISTS;

const PLACES: readonly Kind[] = ['objekte', 'raeume', 'anlagen', 'teile'];
const RECORDS = (Object.keys(LISTS) as Kind[]).filter((kind) => !PLACES.includes(kind));

/** What others carry elsewhere. */
const MOVED: readonly Kind[] = ['anlagen', 'teile', 'equipment', 'energie'];

type Row = Readonly<Record<string, unknown>>;

/** Somebody changes a record on his own device and sends it at once, a certain one with `id`. */
export async function changeThere(
  sim: Simulation,
  who: Caller,
  kind: Kind,
  id?: number,
): Promise<void> {
  const copies = sim.there(kind, id === undefined ? 'true' : `T.id = ${id}`);
  // no call tells an object's name, and a full device can't note what the server has of it
  if (!copies.length || (kind === 'objekte' && sim.device.full)) return;
  const { name, ...copy } = sim.random.pick(copies);
  const [row] = sim.net.rows<Row>(`SELECT * FROM ${kindOf(kind).table} WHERE id = ?`, copy.id);
  // where the answer about its object breaks, nobody can be asked about a second remark
  const columns = columnsOf(kind).filter((each) => each !== 'spez2');
  const column = sim.random.pick(MOVED.includes(kind) ? [...columns, PLACE] : columns);
  const [now] = sim.net.rows<{ value: unknown }>(valueOf(kind, column), copy.id);
  const [nr] = recordsIn(name);
  await locked(sim, who, kind, row, async () => {
    if (column === PLACE) {
      sim.note(`  ${who} moves ${kind} ${copy.id} ${name}`);
      await send(sim, who, kind, { ...row, ...elsewhere(sim, kind) });
      return sim.book.lies((await sim.textsOf([nr])).there, textsIn(now.value).at(0), who);
    }
    const text = sim.book.write(nr, column, now?.value, who);
    sim.note(`  ${who} changes ${kind} ${copy.id} ${name}: ${column} ${text}`);
    if (column !== FIELD) return send(sim, who, kind, { ...row, [column]: valueFor(column, text) });
    await send(sim, who, kind, row, text);
  });
}

/** Any room and, for a component, another installation. */
function elsewhere(sim: Simulation, kind: Kind): Row {
  if (kind === 'teile') return { anlage_id: sim.random.pick(sim.there('anlagen')).id };
  const rooms = `SELECT id AS raum_id, objekt_id, gebaeude AS geb_id, gebaeude AS gebaeude_id,
    0 AS anlage_id FROM vrk_raumbuch WHERE geschoss > 0 ORDER BY id`;
  return sim.random.pick(sim.net.rows(rooms));
}

/** A colleague changes one of these records of the book. */
export async function changeNamed(sim: Simulation, nrs: readonly number[]): Promise<void> {
  const nr = sim.random.pick(nrs);
  const kind = sim.book.records.get(nr)?.kind as Kind;
  if (!(kind in LISTS)) return;
  const [copy] = (await sim.both(nr)).there;
  if (copy) await changeThere(sim, 'colleague', kind, copy.id);
}

/** He takes it, unless somebody else has it, and mostly gives it back. */
async function locked(
  sim: Simulation,
  who: Caller,
  kind: Kind,
  row: Row,
  work: () => Promise<void>,
): Promise<void> {
  const call = sim.others[who];
  const lock = kind === 'teile' ? 'anlagen' : kindOf(kind).lock!;
  const body = { data1: [row[kind === 'teile' ? 'anlage_id' : 'id']] };
  // the office can rename an object at any time
  const free = kind === 'objekte';
  if (!free && (await call('checkSperrung', body, lock)).length)
    return sim.note(`  ${who} can't have ${kind} ${row['id']}`);
  if (free) return work();
  await call('blockMstIds', body, lock);
  await work();
  if (who === 'tablet' || sim.random.chance(0.7)) await call('setAppNull', body, lock);
  else sim.note('  and keeps it');
}

/** With the values of all its fields: what is missing counts as emptied. */
async function send(
  sim: Simulation,
  who: Caller,
  kind: Kind,
  row: Row,
  value?: string,
): Promise<void> {
  const { field, values } = kindOf(kind);
  const sql = `SELECT target_id, spez_id, value FROM ${values} WHERE target_id = ?`;
  const all = sim.net.rows<{ spez_id: number }>(sql, row['id']);
  const spez = value ? all.filter(({ spez_id }) => spez_id !== field) : all;
  if (value) spez.push({ target_id: row['id'], spez_id: field, value } as never);
  const edited = {
    ...row,
    online_id: row['id'],
    appmn_id: row['id'],
    ...(kind === 'stoerungen' && {
      gebaeude_id: row['geb_id'],
      edit_time: new Date().toLocaleString('sv'),
      edit_user: who === 'tablet' ? 1 : 2,
    }),
  };
  await sim.others[who](SENT[kind], { [LISTS[kind]]: [edited], spez });
}

const changes =
  (who: Caller, kinds: readonly Kind[]): Step =>
  (sim) =>
    changeThere(sim, who, sim.random.pick(kinds));

/** On both of his devices the user works on the same. */
const changeOnTablet: Step = async (sim) => {
  const found = await some(sim, (kind) => sim.here(kind, 'T.online_id > 0'));
  if (found) await changeThere(sim, 'tablet', found[0], sim.random.pick(found[1]).online_id!);
};

/** A colleague makes a place beside another one, also in an object that is out. */
const makeThere: Step = async (sim) => {
  const { book, random, net } = sim;
  const kind = random.pick(['raeume', 'anlagen', 'teile'] as const);
  const { table, name, columns } = kindOf(kind);
  const [beside] = random.some(sim.there(kind, kind === 'raeume' ? 'T.geschoss > 0' : 'true'), 1);
  const [row] = net.rows<Row>(`SELECT * FROM ${table} WHERE id = ?`, beside.id);
  const { nr } = book.record(kind);
  const text = book.write(nr, name, '', 'colleague');
  sim.note(`  colleague makes ${kind} ${text}`);
  const blank = Object.fromEntries([...columns, 'barcode'].map((column) => [column, '']));
  await send(sim, 'colleague', kind, { ...row, ...blank, [name]: text, id: 1_000_000 });
  book.lies((await sim.textsOf([nr])).there, undefined, 'colleague');
  if (random.chance(0.5)) return;
  // he goes on with it when the device has it
  await account(sim);
  await changeNamed(sim, [nr]);
};

/** A colleague reads a meter too. */
const readThere: Step = async (sim) => {
  const [meter] = sim.random.some(sim.there('energie'), 1);
  if (!meter) return;
  const [row] = sim.net.rows<Row>('SELECT * FROM vrk_energie WHERE id = ?', meter.id);
  await locked(sim, 'colleague', 'energie', row, async () => {
    const readings = readingsIn(String(row['verbrauch']))!;
    const bemerkung = sim.book.write(recordsIn(meter.name)[0], 'verbrauch', '', 'colleague');
    const highest = Math.max(0, ...readings.map((each) => Number(each.ev_zaehlerstand) || 0));
    const ablesungdatum = new Date().toISOString();
    const entry = { readmodus: 0, ablesungtext: highest + 7, ablesungdatum, bemerkung } as const;
    const reading = newReading(readings, entry, `${row['e_faktor']}`);
    sim.note(`  colleague reads meter ${meter.id} ${meter.name}: ${JSON.stringify(reading)}`);
    if ('refused' in reading) sim.book.entries.get(bemerkung)!.stored = false;
    else {
      const verbrauch = JSON.stringify([...readings, reading]);
      await send(sim, 'colleague', 'energie', { ...row, verbrauch });
    }
  });
};

/** Others give back all that they hold, but for what the app has locked on a device of theirs. */
export const release: Step = async (sim) => {
  const held = sim.net.rows<{ kind: string; record_id: number }>(
    'SELECT kind, record_id FROM server_locks WHERE user_id = 2',
  );
  const device = sim.devices.find(({ userId }) => userId === 2);
  const noted = 'SELECT 1 FROM lokal_locks WHERE typ = ? AND online_id = ?';
  for (const { kind, record_id } of held)
    if (!(await device?.rows(noted, kind, record_id))?.length)
      await sim.others.colleague('setAppNull', { data1: [record_id] }, kind);
};

/** Somebody deletes what nobody holds. */
const deleteThere: Step = async (sim) => {
  const { book, net, random } = sim;
  const kind = random.pick(RECORDS);
  const { table, lock } = kindOf(kind);
  const [copy] = random.some(sim.there(kind), 1);
  const held = 'SELECT 1 FROM server_locks WHERE kind = ? AND record_id = ?';
  if (!copy || net.rows(held, lock, copy.id).length) return;
  sim.note(`  colleague deletes ${kind} ${copy.id} ${copy.name}`);
  net.store.run(`DELETE FROM ${table} WHERE id = ?`, copy.id);
  const [nr] = recordsIn(copy.name);
  // what only the device has of it still counts
  book.agree(textsIn(copy.texts), [], 'deleted on the server');
  book.giveUpPhotos([nr], 'deleted on the server');
  book.records.get(nr)!.deleted = true;
};

const CALLS = [
  ...new Set(Object.values(SENT)),
  ...['uploadmst', 'daUpload', 'uploaddatei', 'uploaddatei', '*', '*', 'saveAusgabe'],
  ...[
    'blockMstIds',
    'setAppNull',
    'checkSperrung',
    'testConnection',
    'loadDB',
    'loadEq',
    'loadSto',
  ],
  ...['downloadMst', 'downloadMn', 'downloadEq', 'downloadEnergie', 'objekinfoherunterladen'],
];
const FAULTS = [
  ...['errorBefore', 'errorAfter', 'errorAfter', 'cutRequest', 'cutReply', 'cutReply'],
  ...['noReply', 'loginPage', 'emptyReply', 'unknownToken'],
] as const;

/** One of the next calls goes wrong. */
const fault: Step = async (sim) => {
  const { random, net } = sim;
  const call = random.pick(CALLS);
  const after = random.below(call === '*' ? 8 : 2);
  const ids: number[] = [];
  for (const [kind, func] of Object.entries(SENT))
    if (func === call) ids.push(...(await sim.here(kind)).map(({ id }) => id));
  const kind = random.pick(
    ids.length && random.chance(0.4) ? (['omits', 'skips'] as const) : FAULTS,
  );
  const id = kind === 'omits' || kind === 'skips' ? random.pick(ids) : undefined;
  sim.note(`  ${call}: ${kind} ${id ?? ''} after ${after}`);
  net.faults.set(call, { kind, id, after });
};

const line: Step = async ({ net }) => {
  net.down = !net.down;
};

const storage: Step = ({ device }) => device.fill(!device.full);

/** His own second one, or a colleague's. */
const otherDevice: Step = (sim) =>
  sim.take(sim.random.pick(DEVICES.filter((name) => name !== sim.device.name)));

export const OTHER_STEPS: Steps = {
  colleague: [8, changes('colleague', RECORDS)],
  tablet: [4, changeOnTablet],
  colleagueOnPlaces: [8, changes('colleague', PLACES)],
  tabletOnPlaces: [4, changes('tablet', PLACES)],
  colleagueMakesPlace: [4, makeThere],
  colleagueReads: [2, readThere],
  release: [4, release],
  deleteThere: [1, deleteThere],
  fault: [14, fault],
  line: [3, line],
  storage: [2, storage],
  restart: [2, (sim) => sim.restart()],
  otherDevice: [8, otherDevice],
};
