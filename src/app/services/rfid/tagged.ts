import type { Db } from '../db/db.service';

/** A piece of equipment with its tag. */
export interface Tagged {
  readonly rfid: string;
  readonly bezeichnung: string;
  readonly barcode: string;
  /** Its id here, where it was found on the device. */
  readonly id?: number;
  /** No equipment has this tag. */
  readonly free?: true;
}

/**
 * What is listed once the tags in `asked` have their answer: only these are judged. Of two with one tag
 * the first stands for it, and what is listed already stays as it is.
 */
export function mergedTags(
  listed: readonly Tagged[],
  asked: readonly string[],
  found: readonly Tagged[],
): Tagged[] {
  const known = new Set(listed.map(({ rfid }) => rfid));
  const fresh: Tagged[] = [];
  const take = (entry: Tagged) => {
    if (known.has(entry.rfid)) return;
    known.add(entry.rfid);
    fresh.push(entry);
  };
  found.forEach(take);
  for (const rfid of asked) take({ rfid, bezeichnung: '', barcode: '', free: true });
  return [...listed, ...fresh];
}

/** The equipment on the device that carries one of the tags. */
export async function taggedHere(db: Db, tags: readonly string[]): Promise<Tagged[]> {
  const { rows } = await db.query<Tagged>({
    sql: `SELECT id, rfid, ifnull(bezeichnung, '') AS bezeichnung, ifnull(barcode, '') AS barcode
      FROM vrk_equipment WHERE rfid IN (SELECT value FROM json_each(?)) ORDER BY id`,
    parameters: [JSON.stringify(tags)],
  });
  return rows;
}
