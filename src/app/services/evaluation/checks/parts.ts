import type { Db } from '../../db/db.service';
import { qb } from '../../db/statements';
import { placesIn } from '../../lists/sent-list';

/** The parts of an activity's service check: general, rooms, installations. */
export type Part = 'qs' | 'rb' | 'bb';

/** An activity's `akt_taetigkeitdata`: each part's list has the kind first, then 1 once it is confirmed. */
interface Data {
  readonly qsarray?: Partial<Record<Part, unknown>>;
}

function read(data: string | null): Data | undefined {
  try {
    return (JSON.parse(data || '{}') as Data | null) ?? undefined;
  } catch {
    // none is confirmed, then
    return undefined;
  }
}

/** Tells which parts are confirmed. */
export function confirmedParts(data: string | null): (part: Part) => boolean {
  const lists = read(data)?.qsarray;
  return (part) => {
    return Number(placesIn(lists?.[part])?.[1]) === 1;
  };
}

/** Whether the user has confirmed the part; nothing when the activity isn't on the device. */
export async function isPartConfirmed(
  db: Db,
  akt_id: number,
  part: Part,
): Promise<boolean | undefined> {
  const found = await dataOf(db, akt_id);
  return found && confirmedParts(found.data)(part);
}

export async function confirmPart(
  tx: Db,
  akt_id: number,
  part: Part,
  confirmed: boolean,
): Promise<void> {
  const data = read((await dataOf(tx, akt_id))?.data ?? null);
  const lists = data?.qsarray;
  const list = placesIn(lists?.[part]);
  if (!lists || !list) throw new Error(`The activity has no part ${part}`);
  list[1] = confirmed ? 1 : 0;
  lists[part] = list;
  await tx.query(
    qb
      .updateTable('vrk_aktivitaeten')
      .set({ akt_taetigkeitdata: JSON.stringify(data) })
      .where('akt_id', '=', akt_id),
  );
}

async function dataOf(db: Db, akt_id: number): Promise<{ data: string | null } | undefined> {
  const activities = qb.selectFrom('vrk_aktivitaeten').select('akt_taetigkeitdata as data');
  return (await db.query(activities.where('akt_id', '=', akt_id))).rows.at(0);
}
