import type { Names } from '../db/reply-list';
import type { ColumnName, Row, TableName } from '../db/schema';
import { sentReadings } from '../meters/readings';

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

export const ticketEntry = picked(
  'vrk_ticket',
  'id online_id typ target objekt_id art zustaendigkeit beschreibung frist status ticket_prio kat_id bildernamen',
);

const meter = picked(
  'vrk_energie',
  'id barcode e_datensammler e_bezeichnung e_faktor tech_id tech_id2 objekt_id geb_id raum_id anlage_id online_id e_datumerstellt e_usererstellt adress_id verbrauch',
);

export const equipmentEntry = picked(
  'vrk_equipment',
  'id barcode rfid zustaendiger anzahl bezeichnung hersteller anmerkung objektlos objekt_id gebaeude_id raum_id online_id bildernamen',
);

/** Its readings go as a text. */
export function meterEntry(row: Row<'vrk_energie'>) {
  return { ...meter(row), verbrauch: sentReadings(row.verbrauch) };
}

export function faultEntry(row: Row<'vrk_stoerung'>) {
  return { ...fault(row), gebaeude_id: row.geb_id };
}

/** A fault of a quick check. */
export function checkFaultEntry(row: Row<'vrk_stoerung'>) {
  return { ...fault(row), akt_id: 0, quest_id: 0 };
}
