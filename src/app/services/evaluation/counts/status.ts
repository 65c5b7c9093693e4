import type { Db } from '../../db/db.service';
import type { TableName } from '../../db/schema';
import { qb } from '../../db/statements';
import type { Progress } from './counts';

/** How far a check is, as lists show it: answered questions, all questions, elements. */
export interface Status {
  readonly ctaf: number;
  readonly totf: number;
  readonly totu: number;
}

/** Of elements whose hidden questions don't count. */
export function statusOf(elements: readonly Progress[]): Status {
  const status = { ctaf: 0, totf: 0, totu: elements.length };
  for (const { total, disf, count } of elements) {
    status.ctaf += count;
    status.totf += total - disf;
  }
  return status;
}

interface Owner {
  readonly table: TableName;
  readonly key: string;
  readonly id: number;
  /** The activity that the check belongs to, or 0. */
  readonly akt_id: number;
}

/** In the check's row, and in that of its activity. */
export async function saveStatus(tx: Db, owner: Owner, status: Status): Promise<void> {
  const { ctaf, totf, totu } = status;
  const { table, key, id, akt_id } = owner;
  const update = qb.updateTable(table as 'vrk_raumbuch_quickcheck').set({ ctaf, totf, totu });
  await tx.query(update.where(key as 'id', '=', id));
  if (akt_id > 0)
    await tx.query(
      qb.updateTable('vrk_aktivitaeten').set({ ctaf, totf, totu }).where('akt_id', '=', akt_id),
    );
}

/** Whether the user has confirmed the activity; nothing when it isn't on the device. */
export async function isConfirmed(db: Db, akt_id: number): Promise<boolean | undefined> {
  const activities = qb.selectFrom('vrk_aktivitaeten').select('akt_status');
  const [found] = (await db.query(activities.where('akt_id', '=', akt_id))).rows;
  return found && found.akt_status === DONE;
}

export async function confirmActivity(db: Db, akt_id: number, confirmed: boolean): Promise<void> {
  const update = qb.updateTable('vrk_aktivitaeten').set({ akt_status: confirmed ? DONE : OPEN });
  await db.query(update.where('akt_id', '=', akt_id));
}

/** `akt_status` of activities. */
const OPEN = 1;
const DONE = 2;
