import { type TableName, columnsOf } from '../../src/app/services/db/schema.ts';
import { BadRequest, type CallRequest, rowList } from './call.ts';
import { heldByOthers } from './locks.ts';
import { type DeviceRow, keep, keepValues } from './master-data.ts';
import { KINDS } from './mst-kinds.ts';

/** What a change takes from the device. */
const columnsBut = (table: TableName, kept: readonly string[]) =>
  columnsOf(table).filter((column) => !['id', 'online_id', ...kept].includes(column));

/**
 * Stores records with their field values and answers the ids they have here, by the device's ids.
 * What somebody else has taken out stays as it is, and isn't named in the reply.
 */
export function keepRecords(
  request: CallRequest,
  name: string,
  tables: { records: TableName; values: TableName; kept: readonly string[] },
  rows: readonly DeviceRow[],
): ReadonlyMap<number, number> {
  const { store, data, note } = request;
  const known = ({ online_id }: DeviceRow) => Number(online_id ?? 0);
  const held = new Set(heldByOthers(request, name, rows.map(known)));
  const kind = {
    table: tables.records,
    values: tables.values,
    changes: columnsBut(tables.records, tables.kept),
  };
  const newIds = new Map(
    rows
      .filter((row) => !held.has(known(row)))
      .map((row) => [Number(row['id']), keep(store, kind, row)]),
  );
  keepValues(store, kind.values, data['spez'], newIds);
  note(`${newIds.size} ${name}${held.size ? `, ${held.size} refused` : ''}`);
  return newIds;
}

export const moduleRecords = {
  uploadmst(request: CallRequest) {
    const { account, data } = request;
    const name = Object.keys(KINDS).find((each) => each in data);
    if (!name) throw new BadRequest('a list of records is missing');
    const { records, values, kept } = KINDS[name]!;

    const rows = rowList(data[name]).map((row) => {
      // faults name their building otherwise than defects do
      if (name === 'sto') return { ...row, geb_id: row['gebaeude_id'] ?? 0 };
      return name === 'ticket' ? { ...row, ersteller: account.id } : row;
    });
    const tables = { records: records.table, values: values.table, kept };
    const newIds = keepRecords(request, name, tables, rows);
    return { ids: [...newIds].map(([altID, neuID]) => ({ altID, neuID: String(neuID) })) };
  },
};
