import type { Db } from '../db/db.service';
import { hasRows } from '../db/has-rows';
import type { Names } from '../db/reply-list';
import type { ColumnName, Row, TableName } from '../db/schema';
import { among, type BatchElement, qb, type Statement } from '../db/statements';
import { deletions } from '../elements/deletions';
import {
  ELEMENTS,
  PLACE_KINDS,
  type PlaceKind,
  PLACES,
  type RecordPictures,
} from '../elements/kinds';
import { FIRST_LOCAL_ID } from '../server/ids';
import type { IdPair } from '../upload/rekey';

export type ModuleKind =
  'stoerungen' | 'ticket' | 'mangel' | 'massnahmen' | 'energie' | 'equipment';
export type ModuleRow = Pick<Row<(typeof ELEMENTS)[ModuleKind]['table']>, 'id' | 'online_id'> & {
  /** Measures come without pictures. */
  readonly bilderliste?: string | null;
};

/**
 * An evaluation, or a part of one, that went up before its defects and measures; `typ` tells its kind
 * where the reply has several.
 */
export interface ParentPair {
  readonly altID: number | string;
  readonly neuID: number | string;
  readonly typ?: string;
}

/** Makes entries of a request from rows: the named columns, in this order. */
export function picked<T extends TableName, const Columns extends string>(
  _table: T,
  columns: Names<Columns> extends ColumnName<T> ? Columns : ColumnName<T>,
): (row: Row<T>) => Record<string, unknown> {
  const names = columns.split(' ');
  return (row) => Object.fromEntries(names.map((name) => [name, row[name as keyof Row<T>]]));
}

const fault = picked(
  'vrk_stoerung',
  'id anlage_id teil_id raum_id objekt_id online_id bearbeiter beschreibung datum cdate st_massnahme st_melder st_auftraggeber st_erfasser st_prioritaet st_mangel st_anmerkung status create_time create_user edit_time edit_user kat adress_id st_melder2 st_melder2_id bildernamen akt_id quest_id',
);

const defect = picked(
  'vrk_mangel',
  'id anlage_id teil_id raum_id objekt_id gebaeude_id online_id bezeichnung bemerkung_nf1 bemerkung_nf2 create ersteller_id change datum_ma datum tech_id tech_name status name adress_id mangeltyp mangeltech_id bilder bildernamen zb_id qs_id qc_id akt_id mangel_prio eskuser1 eskuser2 eskuser3 eskuser4 anmerkung begruendung',
);

export const ticketEntry = picked(
  'vrk_ticket',
  'id online_id typ target objekt_id art zustaendigkeit beschreibung frist status ticket_prio kat_id bildernamen',
);

/** Its readings go as the text that they are stored as. */
export const meterEntry = picked(
  'vrk_energie',
  'id barcode e_datensammler e_bezeichnung e_faktor tech_id tech_id2 objekt_id geb_id raum_id anlage_id online_id e_datumerstellt e_usererstellt adress_id verbrauch',
);

export const equipmentEntry = picked(
  'vrk_equipment',
  'id barcode rfid zustaendiger anzahl bezeichnung hersteller anmerkung objektlos objekt_id gebaeude_id raum_id online_id bildernamen',
);

export function faultEntry(row: Row<'vrk_stoerung'>) {
  return { ...fault(row), gebaeude_id: row.geb_id };
}

/** A fault of a quick check. */
export function checkFaultEntry(row: Row<'vrk_stoerung'>) {
  return { ...fault(row), akt_id: 0, quest_id: 0 };
}

/** A new defect names its evaluation by the id that the server has just given it. */
export function defectEntry(row: Row<'vrk_mangel'>, parents: readonly ParentPair[] = []) {
  if (!row.online_id && !parents.length) return { ...defect(row), ...knownEvaluation(row) };
  const none = { zb_id: 0, qs_id: 0, qc_id: 0, akt_id: 0 };
  const column = (['zb_id', 'qs_id', 'akt_id', 'qc_id'] as const).find((name) => row[name] > 0);
  if (row.online_id || !column) return { ...defect(row), ...none };
  const parent = parents.find(
    ({ altID, typ = 'qs' }) =>
      Number(altID) === row[column] && (column !== 'qs_id' || typ === 'qs'),
  );
  return { ...defect(row), ...none, [column]: Number(parent?.neuID ?? 0) };
}

/** On the server, the id of one that was deleted here could only be another one's. */
function knownEvaluation({ zb_id, qs_id, qc_id }: Row<'vrk_mangel'>) {
  const known = (id: number) => (id < FIRST_LOCAL_ID ? id : 0);
  return { zb_id: known(zb_id), qs_id: known(qs_id), qc_id: known(qc_id) };
}

/** Finds the new defects of evaluations that the server doesn't know: they go up along with those. */
export function inUnsentEvaluations(ids: readonly number[]): Statement {
  const unsent = (column: ColumnName<'vrk_mangel'>, table: TableName, key: string) =>
    `(${column} >= ${FIRST_LOCAL_ID} AND ${column} IN (SELECT ${key} FROM ${table}))`;
  return {
    sql: `SELECT id FROM vrk_mangel WHERE id IN (SELECT value FROM json_each(?)) AND online_id = 0
      AND (${unsent('zb_id', 'vrk_zustandsbewertung', 'zb_id')}
        OR ${unsent('qs_id', 'vrk_audits', 'id')}
        OR ${unsent('qc_id', 'vrk_raumbuch_quickcheck', 'id')})`,
    parameters: [JSON.stringify(ids)],
  };
}

/**
 * Finds those that name a place which the server doesn't know: it would store an id of this device.
 * What belongs to an object that was deleted here has nowhere to go either.
 */
export function inUnsentPlaces(kind: ModuleKind, ids: readonly number[]): Statement {
  const { table } = ELEMENTS[kind];
  return {
    sql: `SELECT id FROM ${table} WHERE id IN (SELECT value FROM json_each(?))
      AND (${namesUnsentPlace(table)} OR ${gone('objekte', 'objekt_id')})`,
    parameters: [JSON.stringify(ids)],
  };
}

/** The condition for rows of the table that name a place without a server id. */
export function namesUnsentPlace(table: TableName): string {
  return placeColumns(table)
    .map(
      ({ place, fieldname, where }) =>
        `${where} AND "${fieldname}" IN (SELECT id FROM ${PLACES[place].table} WHERE online_id = 0)`,
    )
    .concat('false')
    .join(' OR ');
}

/** Finds the columns that name a building, room, installation or component which was deleted here. */
export function inGonePlaces(kind: ModuleKind, ids: readonly number[]): Statement {
  const { table } = ELEMENTS[kind];
  const columns = placeColumns(table).filter(({ place }) => place !== 'objekte');
  return {
    sql: `WITH sent AS (SELECT * FROM ${table} WHERE id IN (SELECT value FROM json_each(?)))
      ${columns
        .map(
          ({ place, fieldname, where }) =>
            `SELECT id, '${fieldname}' AS fieldname FROM sent WHERE ${where} AND ${gone(place, fieldname)}`,
        )
        .join(' UNION ')}`,
    parameters: [JSON.stringify(ids)],
  };
}

/** The columns in which rows of the table name a place. */
function placeColumns(table: TableName) {
  return PLACE_KINDS.flatMap((place) =>
    PLACES[place].references
      .filter((each) => each.table === table && !each.list)
      .map(({ fieldname, where = 'true' }) => ({ place, fieldname, where })),
  );
}

/** The condition for a place that was deleted: only what was made here can be deleted here. */
export function gone(place: PlaceKind, fieldname: string): string {
  return `("${fieldname}" >= ${FIRST_LOCAL_ID}
    AND "${fieldname}" NOT IN (SELECT id FROM ${PLACES[place].table}))`;
}

/**
 * What the server has stored is known to it from now on, also where it stays because somebody went on
 * working on it. Inventories name equipment by its server id.
 */
export function setKnown(
  kind: ModuleKind,
  bilder: readonly RecordPictures[],
  pairs: readonly IdPair[],
): BatchElement[] {
  const { table } = ELEMENTS[kind];
  const ids = `(SELECT json_extract(value, '$.altID') AS alt, json_extract(value, '$.neuID') AS neu
    FROM json_each(?))`;
  const parameters = [JSON.stringify(pairs)];
  const kinds = bilder.map((each) => `'${each}'`).join();
  const counted = `UPDATE vrk_equipment_inventur_detail SET equipment_id = neu
    FROM ${ids} WHERE equipment_id = alt`;
  return [
    {
      sql: `UPDATE bilder_protokoll SET lokalid = neu, onlineid = neu, tosend = 1
        FROM ${ids} WHERE lokalid = alt AND tp IN (${kinds})`,
      parameters,
    },
    { sql: `UPDATE ${table} SET online_id = neu FROM ${ids} WHERE id = alt`, parameters },
    ...(kind === 'equipment' ? [{ sql: counted, parameters }] : []),
  ];
}

/**
 * Takes records that the server has off the device. Equipment stays while there are inventories, which
 * still have to count it.
 */
export async function putAway(
  tx: Db,
  kind: ModuleKind,
  ids: readonly number[],
): Promise<BatchElement[]> {
  if (kind !== 'equipment' || !(await hasRows(tx, 'vrk_equipment_inventur')))
    return deletions(kind, ids);
  const items = qb.updateTable('vrk_equipment').where('id', 'in', among(ids));
  return [items.set({ in_bearbeitung: 0 })];
}
