import type { Beacon } from '../../platform/beacons';
import type { Db } from '../db/db.service';
import { qb } from '../db/statements';

/** So long may a beacon say nothing while its location counts as near. */
const SILENCE = 5000;

/** A location with a beacon. */
export type BeaconLocation = Awaited<ReturnType<typeof getBeacons>>[number];

export async function getBeacons(db: Db) {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_standorte')
      .select(['sort_id', 'sort_name', 'sort_uuid', 'sort_minor', 'sort_major'])
      // the object that it belongs to
      .select('objekt_name as sort_standort')
      .where('sort_typ', '=', 'beacon')
      .orderBy('sort_name'),
  );
  return rows;
}

/** What to listen for, each UUID once. */
export function uuidsOf(locations: readonly BeaconLocation[]): string[] {
  const uuids = locations.map(({ sort_uuid }) => sort_uuid?.toUpperCase() ?? '');
  return [...new Set(uuids)].filter(Boolean);
}

/** Not every account has given its beacons their major numbers. */
export function locationOf(
  locations: readonly BeaconLocation[],
  { uuid, major, minor }: Beacon,
): BeaconLocation | undefined {
  const found = locations.filter(
    (each) => each.sort_minor === minor && each.sort_uuid?.toUpperCase() === uuid.toUpperCase(),
  );
  return found.find(({ sort_major }) => sort_major === major) ?? found[0];
}

/**
 * The locations whose beacons have fallen silent, by the times when they were heard last. `checked` is
 * when this was asked before: a device may let a hidden app run once a minute, and it hears all then.
 */
export function silent(
  heard: ReadonlyMap<number, { time: number }>,
  now: number,
  checked: number,
): number[] {
  const since = Math.min(now - SILENCE, checked);
  return [...heard].filter(([, { time }]) => time < since).map(([id]) => id);
}
