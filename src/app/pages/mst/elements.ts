import type { Db } from '../../services/db/db.service';
import { type PlaceKind, PLACES } from '../../services/elements/kinds';
import type { MstElement } from '../../services/transfer/check-mst';

/** What faults, defects and tickets are reported on, by the names that their pages use. */
export const MST_ELEMENTS: Readonly<Record<MstElement, PlaceKind>> = {
  Anlage: 'anlagen',
  Bauteil: 'teile',
  Raum: 'raeume',
  Gebaeude: 'gebaeude',
  Objekt: 'objekte',
};

/** Empty when the element is no longer on the device. */
export async function elementName(db: Db, typ: MstElement, id: number): Promise<string> {
  const { table, name } = PLACES[MST_ELEMENTS[typ]];
  const { rows } = await db.query<{ name: string | null }>({
    sql: `SELECT ${name} AS name FROM ${table} WHERE id = ?`,
    parameters: [id],
  });
  return rows.at(0)?.name ?? '';
}
