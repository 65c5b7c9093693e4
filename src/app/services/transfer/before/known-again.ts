import type { Entries } from '../../../platform/sqlite/records';
import type { Db } from '../../db/db.service';
import { qb } from '../../db/statements';
import { ELEMENTS, type PlaceKind, SENT, type SentKind } from '../../elements/kinds';
import type { Server } from '../../server/call';
import { FIRST_LOCAL_ID } from '../../server/ids';
import { askForCode } from '../../server/record-by-code';
import type { UnclearRecord } from './unclear-answers.service';

/**
 * What new records of a kind are known again by on the server, as it went up. `null` is for what nobody can
 * tell of: no call looks for an object, and none says of defects, tickets, measures and evaluations when
 * they were made. The user decides about these.
 */
export const SOUGHT = {
  objekte: null,
  gebaeude: ['bezeichnung'],
  // new ones can be moved before they go up again
  raeume: ['bezeichnung', 'barcode', 'objekt_id', 'geschoss'],
  anlagen: ['name', 'barcode', 'objekt_id', 'raum_id'],
  teile: ['bezeichnung', 'barcode'],
  stoerungen: ['objekt_id', 'raum_id', 'anlage_id', 'teil_id', 'beschreibung'],
  // the time that it was made says too little
  equipment: ['barcode', 'bezeichnung'],
  energie: ['barcode', 'e_bezeichnung'],
  mangel: null,
  ticket: null,
  massnahmen: null,
  quickcheck: null,
  servicecheck: null,
  zustandsbewertung: null,
  inventur: null,
} satisfies Record<SentKind, readonly string[] | null>;

export type SoughtKind = {
  [K in SentKind]: (typeof SOUGHT)[K] extends null ? never : K;
}[SentKind];

/** What the server says of a record whose upload had no clear answer. */
export type Match =
  /** It has it. */
  | (There & { readonly is: 'here' })
  /** It has one like it, which may be another one or a colleague's. */
  | (There & { readonly is: 'alike' })
  /** It surely doesn't have it. */
  | { readonly is: 'none' };

export interface There {
  readonly online_id: number;
  /** Somebody else has changed it since. */
  readonly edited?: boolean;
  /** What it is called there, where that can differ. */
  readonly name?: string;
}

/** What isn't in it nobody can tell. */
export type Matches = ReadonlyMap<UnclearRecord, Match>;

/** The columns that say who has made a record, when, and who has changed it last. */
const MADE = {
  stoerungen: { by: 'create_user', at: 'create_time', editor: 'edit_user' },
  energie: { by: 'e_usererstellt', at: 'e_datumerstellt' },
  /** The server writes its own time when it gets one. */
  equipment: { by: 'erstellt_von', since: 'erstellt_am', editor: 'bearbeitet_von' },
} as const satisfies Record<Exclude<SoughtKind, PlaceKind>, object>;

export type MadeKind = keyof typeof MADE;
/** Places are known again by where they lie. */
export const MADE_KINDS = Object.keys(MADE) as MadeKind[];

const CODED = { equipment: 'loadEq', energie: 'loadEnergie' } as const;

/** All that the search for faults can be asked for. */
const DAYS = 1000;

/** Equipment and meters: the server is asked for their codes. */
export async function askForCodes(
  server: Server,
  db: Db,
  kind: keyof typeof CODED,
  records: readonly UnclearRecord[],
): Promise<Matches> {
  const answers = new Map<UnclearRecord, Match>();
  const known = await knownIds(db, kind);
  for (const record of records) {
    const codes = codesOf(record);
    const found = [];
    for (const code of codes) found.push(await askForCode(server, CODED[kind], code));
    const own = found.find((each) => each && isOwn(kind, record.row, each));
    // it can have been taken over meanwhile, or be another one that has had this label
    if (own && known.has(Number(own['id']))) continue;
    if (own) {
      known.add(Number(own['id']));
      answers.set(record, isAsSent(record, own) ? here(kind, own) : alike(kind, own));
    } else if (codes.length && found.every((each) => each === null))
      answers.set(record, { is: 'none' });
  }
  return answers;
}

/** What `SOUGHT` names of a record, as it went up, once or several times. */
export const asSent = ({ row, sent }: UnclearRecord): readonly Entries[] =>
  sent.length ? sent : [row];

/** The codes that a record had when it went up; none when it once had none. */
export function codesOf(record: UnclearRecord): string[] {
  const codes = asSent(record).map(({ barcode }) => String(barcode ?? ''));
  return codes.every(Boolean) ? codes : [];
}

/** Faults are looked for in their object. The search tells too little of them, their download enough. */
export async function askForFaults(
  server: Server,
  db: Db,
  records: readonly UnclearRecord[],
): Promise<Matches> {
  const objects = records.flatMap((each) => asSent(each).map(({ objekt_id }) => Number(objekt_id)));
  const answers = new Map<UnclearRecord, Match>();
  const faults = await faultsIn(server, db, new Set(objects));
  for (const record of records) {
    const own = faults.filter((each) => isOwn('stoerungen', record.row, each));
    // a user can have made several in the same second
    const same = own.find((each) => isAsSent(record, each));
    const fault = same ?? own.find(changedThere);
    if (!fault) continue;
    faults.splice(faults.indexOf(fault), 1);
    answers.set(record, same ? here('stoerungen', fault) : alike('stoerungen', fault));
  }
  return answers;
}

/** Also by its maker, who may have another device. */
const changedThere = (fault: Entries) =>
  !!here('stoerungen', fault).edited || digits(fault['edit_time']) > digits(fault['create_time']);

const alike = (kind: MadeKind, found: Entries): Match => ({
  is: 'alike',
  online_id: Number(found['id']),
  name: `${found[SENT[kind].name] ?? ''}`,
});

function isAsSent(record: UnclearRecord, found: Entries): boolean {
  return asSent(record).some((sent) =>
    SOUGHT[record.kind]!.every((name) => `${sent[name] ?? ''}` === `${found[name] ?? ''}`),
  );
}

/** Those that aren't on this device. */
async function faultsIn(server: Server, db: Db, objects: Iterable<number>): Promise<Entries[]> {
  const known = await knownIds(db, 'stoerungen');
  const found: number[] = [];
  for (const oid of objects) {
    // 0 would mean all of them
    if (!oid || oid >= FIRST_LOCAL_ID) continue;
    const filter = { days: DAYS, userid: 0, oid };
    const { sto } = await server.call<{ sto: Entries[] }>('loadSto', filter, { lists: ['sto'] });
    found.push(...sto.map(({ id }) => Number(id)).filter((id) => !known.has(id)));
  }
  if (!found.length) return [];
  const { data } = await server.call<{ data: Entries[] }>(
    'downloadMst',
    { typ: 'sto' },
    { body: { data1: found, data2: [] }, lists: ['data'] },
  );
  return data.map((fault) => ({ ...fault, id: Number(fault['online_id']) }));
}

async function knownIds(db: Db, kind: MadeKind): Promise<Set<number | null>> {
  const records = qb.selectFrom(ELEMENTS[kind].table as 'vrk_stoerung').select('online_id');
  return new Set((await db.query(records)).rows.map(({ online_id }) => online_id));
}

function isOwn(kind: MadeKind, row: Entries, found: Entries): boolean {
  const made: { by: string; at?: string; since?: string } = MADE[kind];
  if (!Number(row[made.by]) || Number(row[made.by]) !== Number(found[made.by])) return false;
  if (made.at) return digits(row[made.at]) === digits(found[made.at]);
  const day = (entries: Entries) => digits(entries[made.since!]).slice(0, 8);
  return day(found) >= day(row);
}

/** A time to the second, however it is written. */
const digits = (time: unknown) => String(time).replace(/\D/g, '').slice(0, 14);

function here(kind: MadeKind, found: Entries): Match & { is: 'here' } {
  const { by, editor = by }: { by: string; editor?: string } = MADE[kind];
  const last = Number(found[editor]);
  return {
    is: 'here',
    online_id: Number(found['id']),
    edited: !!last && last !== Number(found[by]),
  };
}
