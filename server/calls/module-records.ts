import { type TableName, columnsOf } from '../../src/app/services/db/schema.ts';
import { BadRequest, type CallRequest, rowList } from './call.ts';
import { keep, keepValue } from './master-data.ts';

/** Faults, tickets and defects by the name of their list in the request. */
const KINDS: Readonly<Record<string, { table: TableName; values: TableName }>> = {
  sto: { table: 'vrk_stoerung', values: 'vrk_stoerungen_spez' },
  ticket: { table: 'vrk_ticket', values: 'vrk_spezifikation_value_ticket' },
  mgl: { table: 'vrk_mangel', values: 'vrk_mangel_spez' },
};

export const moduleRecords = {
  uploadmst({ store, data, note }: CallRequest) {
    const name = Object.keys(KINDS).find((each) => each in data);
    if (!name) throw new BadRequest('a list of records is missing');
    const { table, values } = KINDS[name]!;
    const changes = columnsOf(table).filter((column) => !['id', 'online_id'].includes(column));

    const rows = rowList(data[name]);
    const newIds = new Map<number, number>();
    for (const row of rows) {
      // faults name their building otherwise than defects do
      const given = name === 'sto' ? { ...row, geb_id: row['gebaeude_id'] ?? 0 } : row;
      newIds.set(Number(row['id']), keep(store, { table, values, changes }, given));
    }
    for (const value of rowList(data['spez'] ?? [])) keepValue(store, values, value, newIds);
    note(`${rows.length} ${name}`);
    return { ids: [...newIds].map(([altID, neuID]) => ({ altID, neuID: String(neuID) })) };
  },
};
