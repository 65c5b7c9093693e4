import type { Names } from '../db/reply-list';
import type { ColumnName, Row, TableName } from '../db/schema';
import { sentReadings } from '../meters/readings';
import { FAULT } from '../records/defects';
import { METER } from '../records/equipment';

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

/** Its readings go as a text. */
export function meterEntry(row: Row<'vrk_energie'>) {
  return { ...METER.entry(row), verbrauch: sentReadings(row.verbrauch) };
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
