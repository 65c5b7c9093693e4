import type { Category } from '../../../components/places/category-tree';
import type { Store } from '../../../platform/store';
import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import { NOWHERE, type Place } from '../../../services/places/place';
import type { RecordKind } from '../../record/record-kind';
import { newRecord, type OpenedRecord, openRecord } from '../../register/record-data';
import { DA_ANLAGE, DA_BAUTEIL, DA_RAUM } from './kinds';

/** Where the list stands: nothing of it is chosen again in the forms. */
export type Within = Partial<Place> & Pick<Place, 'objekt_id'>;

/** A new room starts with the category of the last one. */
export function newRaum(
  store: Store,
  within: Within,
  categories: readonly Category[],
): OpenedRecord {
  return newRecord(DA_RAUM, { ...NOWHERE, ...within }, remembered(store, 'raumKat3', categories));
}

/** A new installation starts with the category of the last one. */
export function newAnlage(
  store: Store,
  within: Within,
  categories: readonly Category[],
): OpenedRecord {
  const given = remembered(store, 'technikKat3', categories);
  return newRecord(DA_ANLAGE, { ...NOWHERE, ...within }, given);
}

/** The room of the installation that was saved last, if it is in this building. */
export async function lastRoomIn(db: Db, store: Store, geb_id: number): Promise<Partial<Place>> {
  const room = qb
    .selectFrom('vrk_raumbuch as R')
    .innerJoin('vrk_raumbuch as F', 'F.id', 'R.geschoss')
    .select(['R.id as raum_id', 'F.id as etage_id'])
    .where('R.id', '=', Number(store.get('lastraum')) || 0)
    .where('R.archiviert', '=', 0)
    .where('F.gebaeude', '=', geb_id || -1);
  return (await db.query(room)).rows.at(0) ?? {};
}

/** A new component starts as its installation is: there, and of its category. */
export async function newBauteil(db: Db, anlage_id: number): Promise<OpenedRecord | undefined> {
  const anlage = await openRecord(db, DA_ANLAGE, anlage_id);
  if (!anlage) return undefined;
  const { tech_id } = anlage.record;
  return newRecord(DA_BAUTEIL, anlage.place, { anlage_id, tech_id });
}

/** Nothing when the record is gone. */
export function openStoredRecord(
  db: Db,
  kind: RecordKind,
  id: number,
): Promise<OpenedRecord | undefined> {
  return kind === DA_BAUTEIL ? openBauteil(db, id) : openRecord(db, kind, id);
}

/** A component without a category has the fields of its installation's, until it gets one. */
async function openBauteil(db: Db, id: number): Promise<OpenedRecord | undefined> {
  const teil = await openRecord(db, DA_BAUTEIL, id);
  const anlage = teil && (await openRecord(db, DA_ANLAGE, Number(teil.record['anlage_id'])));
  if (!anlage) return undefined;
  const { objekt_id, geb_id } = anlage.place;
  const category = anlage.record.tech_id ?? 0;
  return { ...teil, place: { ...teil.place, objekt_id, geb_id }, category };
}

function remembered(
  store: Store,
  entry: 'raumKat3' | 'technikKat3',
  categories: readonly Category[],
): { tech_id: number } {
  const tech_id = Number(store.get(entry)) || 0;
  return { tech_id: categories.some(({ id }) => id === tech_id) ? tech_id : 0 };
}
