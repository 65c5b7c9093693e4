import type { Db, DbService } from '../db/db.service';
import type { Row } from '../db/schema';
import { among, insertMany, qb } from '../db/statements';
import { METER } from '../records/equipment';
import { noteBeforeChange } from '../records/first-change';
import { getlastID } from '../server/ids';
import { setBezeichnung } from './designation';
import { arrived, type Reading, readingsIn, recounted } from './readings';

/** A meter as pages work on it; `id` is 0 until it is saved, and the server's id of one that is only there. */
export type Meter = Omit<Row<'vrk_energie'>, 'in_bearbeitung' | 'online'>;

/** Where a meter is. */
export type MeterKind = 'objekt' | 'raum' | 'anlage';

export function kindOf({ raum_id, anlage_id }: Meter): MeterKind {
  if (anlage_id > 0) return 'anlage';
  return raum_id > 0 ? 'raum' : 'objekt';
}

/** Nothing when there is none. */
export async function storedMeter(
  db: Db,
  column: 'id' | 'online_id' | 'barcode',
  value: number | string,
): Promise<Meter | undefined> {
  const meters = qb
    .selectFrom('vrk_energie')
    .selectAll()
    .where(column, '=', value as never);
  return (await db.query(meters.orderBy('id', 'desc').limit(1))).rows.at(0);
}

/** What users tell the meters on the device apart by that have this code. */
export async function metersWithCode(db: Db, barcode: string): Promise<string[]> {
  const meters = qb.selectFrom('vrk_energie').select(['e_datensammler', 'e_bezeichnung']);
  const { rows } = await db.query(meters.where('barcode', '=', barcode).orderBy('id'));
  return rows.map(meterName);
}

/** Many meters of a house have the same name, so their number comes first. */
export const meterName = ({
  e_datensammler,
  e_bezeichnung,
}: Pick<Meter, 'e_datensammler' | 'e_bezeichnung'>): string =>
  [e_datensammler, e_bezeichnung].filter(Boolean).join(' ');

/**
 * Stores what the form of a meter holds and lets `saveFields` store its user-defined fields: all of it
 * or, with a failure, nothing. Where the server knows the meter, its place and medium stay as they are.
 * Completes with its id; with 0 when it is gone.
 */
export function saveMeter(
  db: DbService,
  meter: Meter,
  saveFields: (id: number, tx: Db) => Promise<unknown>,
): Promise<number> {
  const { objekt_id, geb_id, raum_id, anlage_id, tech_id, tech_id2, ...entered } =
    METER.stored(meter);
  const place = { objekt_id, geb_id, raum_id, anlage_id, tech_id, tech_id2 };
  const e_faktor = (meter.e_faktor || '1.00').replace(',', '.');
  const row = { ...entered, ...(!meter.online_id && place), e_faktor, in_bearbeitung: 1 };
  return db.transaction(async (tx) => {
    let { id } = meter;
    if (id) {
      const update = qb.updateTable('vrk_energie').set(row).where('id', '=', id);
      if (!(await tx.query(update)).changes) return 0;
      // what was entered as a consumption depends on the factor
      await changeReadings(tx, [id], (readings) => recounted(readings, e_faktor));
    } else {
      id = await getlastID(tx, 'vrk_energie');
      const { e_datumerstellt, e_usererstellt } = meter;
      const created = { ...row, id, e_datumerstellt, e_usererstellt };
      await tx.querybatch([insertMany('vrk_energie', [created])]);
    }
    await tx.query(setBezeichnung('id', [id]));
    await saveFields(id, tx);
    return id;
  });
}

/** Stores all readings of a meter. A new one has to go up, and may be all that does. */
export async function saveReadings(
  db: Db,
  id: number,
  verbrauch: string,
  isNew: boolean,
): Promise<boolean> {
  // older versions have noted nothing when it came
  if (isNew) await noteBeforeChange(db, 'energie', [id]);
  const change = isNew ? { verbrauch, in_bearbeitung: 1 } : { verbrauch };
  const { changes } = await db.query(
    qb.updateTable('vrk_energie').set(change).where('id', '=', id),
  );
  return changes > 0;
}

/** After the server has confirmed these meters: it has their readings as they went up. */
export const keepArrived = (tx: Db, ids: readonly number[]): Promise<void> =>
  changeReadings(tx, ids, arrived);

/** Those that can't be read stay as they are. */
async function changeReadings(
  tx: Db,
  ids: readonly number[],
  change: (readings: Reading[]) => Reading[],
): Promise<void> {
  const meters = qb.selectFrom('vrk_energie').select(['id', 'verbrauch']);
  const { rows } = await tx.query(meters.where('id', 'in', among(ids)));
  for (const { id, verbrauch } of rows) {
    const readings = readingsIn(verbrauch);
    if (readings) await saveReadings(tx, id, JSON.stringify(change(readings)), false);
  }
}
