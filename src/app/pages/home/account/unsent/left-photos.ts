import type { Db } from '../../../../services/db/db.service';
import { ELEMENTS, PLACE_KINDS, type PlaceKind, PLACES } from '../../../../services/elements/kinds';
import { AHEAD, RESTS_IN_STOCK } from '../../../../services/elements/upload-state';
import {
  FLOOR_PHOTOS,
  isOfQuestion,
  sqlList,
  PICTURE_KINDS,
} from '../../../../services/pictures/kinds';
import type { QueueRow } from '../../../../services/pictures/queue';
import { FIRST_LOCAL_ID } from '../../../../services/server/ids';
import { checkData, unchangedStock, type Unsent, unsentWork } from '../download/unsent-work';

/** A photo of a place names it by `lokalid` only until the server knows it. */
const PLACE = 'CASE WHEN onlineid > 0 THEN onlineid ELSE lokalid END';

/** Places with an upload ahead. An assessment takes the photos of its installations along. */
const ahead = (kind: PlaceKind) =>
  `SELECT id FROM ${PLACES[kind].table} WHERE ${AHEAD[kind]}${
    kind === 'anlagen' ? ' UNION SELECT anlage_id FROM vrk_zustandsbewertung_detail' : ''
  }`;

/** Kinds of photos, and how to find those that go up with their record or evaluation. */
const TAKEN_ALONG: readonly (readonly [kinds: readonly string[], where: string])[] = [
  ...PLACE_KINDS.map((kind) => [PLACES[kind].bilder, `${PLACE} IN (${ahead(kind)})`] as const),
  // records of the modules are here only until they go up, but for the whole stock
  ...Object.entries(ELEMENTS)
    .filter(([kind]) => !(kind in PLACES))
    .map(([kind, { table, key, bilder }]) => {
      const sent = kind === 'equipment' || kind === 'energie' ? `NOT ${RESTS_IN_STOCK}` : 'true';
      return [bilder, `lokalid IN (SELECT ${key} FROM ${table} WHERE ${sent})`] as const;
    }),
  [
    ['fragenbilder', 'fragenbilderrb', 'fragenbilderab', 'fragenbilderbb'],
    'objekt_id IN (SELECT id FROM vrk_audits)',
  ],
  [['qcrbilder', 'qcabilder'], 'objekt_id IN (SELECT id FROM vrk_raumbuch_quickcheck)'],
  [['txbilder'], 'objekt_id IN (SELECT akt_id FROM vrk_aktivitaeten)'],
];

export interface LeftWork {
  readonly work: readonly Unsent[];
  /** What only lies here, and has to leave all the same. */
  readonly stock: readonly Unsent[];
  /** Those of the photos that wait for no record. */
  readonly photos: readonly QueueRow[];
}

/** What has to reach the server yet; nothing where all of it has. */
export async function leftWork(db: Db): Promise<LeftWork | undefined> {
  const which = { floorPhotos: false };
  try {
    if (!(await checkData(db, which))) return undefined;
    return {
      work: await unsentWork(db, which),
      stock: await unchangedStock(db),
      photos: await leftPhotos(db),
    };
  } catch {
    // Work that can't be counted may be there all the same.
    return { work: [], stock: [], photos: [] };
  }
}

/**
 * The photos that no upload takes along: those that are due, and those whose record is no longer on
 * the device or has nothing else to send. Photos of floors are none of them.
 */
export async function leftPhotos(db: Db): Promise<QueueRow[]> {
  const taken = TAKEN_ALONG.map(([kinds, where]) => `(tp IN (${sqlList(kinds)}) AND ${where})`);
  const { rows } = await db.query<QueueRow>({
    sql: `SELECT * FROM bilder_protokoll WHERE tp IS NOT '${FLOOR_PHOTOS}'
      AND (tosend = 1 OR (${taken.join(' OR ')}) IS NOT 1) ORDER BY id`,
    parameters: [],
  });
  return rows;
}

/** Makes those of the photos due whose record the server knows. */
export async function makeDue(db: Db, ids: readonly number[]): Promise<void> {
  const ofRecords = PICTURE_KINDS.filter((kind) => !isOfQuestion(kind));
  await db.query({
    sql: `UPDATE bilder_protokoll SET tosend = 1, onlineid = ${PLACE}
      WHERE id IN (SELECT value FROM json_each(?)) AND tosend = 0
        AND tp IN (${sqlList(ofRecords)}) AND ${PLACE} BETWEEN 1 AND ${FIRST_LOCAL_ID - 1}`,
    parameters: [JSON.stringify(ids)],
  });
}
