import type { Names } from '../db/reply-list';
import type { ColumnName, Row, TableName } from '../db/schema';
import { sentReadings } from '../meters/readings';
import { FAULT } from '../records/defects';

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
  const { geb_id: gebaeude_id, ...fault } = FAULT.entry(row);
  return { ...fault, gebaeude_id };
}

/** A fault of a quick check. */
export function checkFaultEntry(row: Row<'vrk_stoerung'>) {
  const { geb_id: _building, ...fault } = FAULT.entry(row);
  return { ...fault, akt_id: 0, quest_id: 0 };
}
