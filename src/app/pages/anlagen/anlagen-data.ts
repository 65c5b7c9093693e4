import { sql } from 'kysely';

import type { Db } from '../../services/db/db.service';
import type { Row } from '../../services/db/schema';
import { qb } from '../../services/db/statements';
import { UNSENT } from '../../services/elements/upload-state';
import { folded, sortItems } from '../../services/lists/lists';
import { inBuilding } from '../../services/places/groups';
import type { EntryRow } from '../list/rows/rows';
import type { Found, RegisterSearch } from '../register/register-search.component';

export interface AnlagenSearch extends RegisterSearch {
  readonly lvpos: string;
  /** 0 for all. */
  readonly tech_id: number;
}

const shown = qb
  .selectFrom('vrk_anlagen')
  .select(['id', 'online_id', 'name', 'anzahl', 'lvpos', 'hersteller', 'in_bearbeitung'])
  .where('archiviert', '=', 0);

type Shown = Pick<
  Row<'vrk_anlagen'>,
  'id' | 'online_id' | 'name' | 'anzahl' | 'lvpos' | 'hersteller'
>;

/** The installations that were changed on this device. */
export async function changedAnlagen(db: Db): Promise<EntryRow[]> {
  const { rows } = await db.query(shown.where('in_bearbeitung', '=', 1));
  return sortItems(rows, 'name', true).map(registerRow);
}

/**
 * Those on the device that match; with building 0 those that are in none. Others may have put one into a building that
 * isn't there: then `missing` says so.
 */
export async function findAnlagen(
  db: Db,
  { objekt_id, geb_id, tech_id, name, lvpos }: AnlagenSearch,
  missing = '',
): Promise<Found> {
  const { rows } = await db.query(
    shown
      .select('geb_id')
      .where('objekt_id', '=', objekt_id)
      .where(inBuilding(objekt_id, geb_id))
      .$if(tech_id > 0, (query) => query.where('tech_id', '=', tech_id))
      .orderBy('name'),
  );
  // SQLite takes "Ü" and "ü" for different letters.
  const holds = (text: string | null, wanted: string) =>
    folded(text).includes(folded(wanted.trim()));
  const matching = rows.filter((row) => holds(row.name, name) && holds(row.lvpos, lvpos));
  const others = matching.filter(({ in_bearbeitung }) => !in_bearbeitung);
  const found = others.map((row) => {
    const shown = registerRow(row);
    const where = { label: 'GENERAL.FM.building', text: missing };
    return row.geb_id === geb_id ? shown : { ...shown, lines: [where, ...shown.lines] };
  });
  return { rows: found, changed: matching.length - others.length };
}

/** The categories of the installations there. */
export async function usedCategories(
  db: Db,
  { objekt_id, geb_id }: Pick<RegisterSearch, 'objekt_id' | 'geb_id'>,
): Promise<Set<number>> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_anlagen')
      .select('tech_id')
      .distinct()
      .where('archiviert', '=', 0)
      .where('objekt_id', '=', objekt_id)
      .where(inBuilding(objekt_id, geb_id)),
  );
  return new Set(rows.map(({ tech_id }) => tech_id));
}

export async function bauteileOf(db: Db, anlage_id: number): Promise<EntryRow[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_anlagen_teile')
      .select(['id', 'online_id', 'bezeichnung'])
      .where('anlage_id', '=', anlage_id),
  );
  return sortItems(rows, 'bezeichnung', true).map(({ id, online_id, bezeichnung }) => ({
    id,
    online_id,
    title: bezeichnung ?? '',
    lines: [],
    selected: false,
  }));
}

/** Installations and components with this code; `changed` ones the server doesn't have as they are. */
export async function recordsWithCode(db: Db, code: string) {
  const anlagen = qb.selectFrom('vrk_anlagen').select('id').where('archiviert', '=', 0);
  const unsent = sql.raw(`SELECT id FROM vrk_anlagen_teile WHERE ${UNSENT.teile}`);
  const teile = qb
    .selectFrom('vrk_anlagen_teile as teil')
    .innerJoin('vrk_anlagen as anlage', 'anlage.id', 'teil.anlage_id')
    .select(['teil.id', 'anlage.id as anlage_id'])
    .select(sql<number>`teil.id IN (${unsent})`.as('changed'))
    .where('anlage.archiviert', '=', 0);
  const found = await Promise.all([
    db.query(anlagen.where('barcode', '=', code)),
    db.query(teile.where('teil.barcode', '=', code)),
  ]);
  return { anlagen: found[0].rows, teile: found[1].rows };
}

export async function costCentres(db: Db): Promise<{ id: number; name: string }[]> {
  const { rows } = await db.query(
    qb.selectFrom('vrk_kostenstellen').select(['id', 'bezeichnung']).orderBy('bezeichnung'),
  );
  return rows.map(({ id, bezeichnung }) => ({ id, name: bezeichnung ?? '' }));
}

function registerRow({ id, online_id, name, anzahl, lvpos, hersteller }: Shown): EntryRow {
  return {
    id,
    online_id,
    title: anzahl > 0 ? `${name} (${anzahl})` : name,
    lines: [
      { label: 'ANLAGEN.lvposition', text: lvpos },
      { label: 'ANLAGEN.manufacturer', text: hersteller },
    ],
    selected: false,
  };
}
