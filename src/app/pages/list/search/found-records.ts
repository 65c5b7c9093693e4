import type { Params } from '../../../services/server/address';
import type { Server } from '../../../services/server/call';
import type { Found } from '../../../services/transfer/download/download-search';
import type { EntryRow } from '../rows/rows';

/** A meter or a piece of equipment in the results, which opens by its code. */
export interface FoundRecord extends Found, EntryRow {
  readonly id: number;
  readonly barcode: string | null;
  /** Where it is and what it is called. */
  readonly bezeichnung2: string | null;
  selected: boolean;
}

/** Searches the server; `row` makes what lists show of a record. */
export async function foundRecords<Record>(
  server: Server,
  func: 'loadEnergie' | 'loadEq',
  wanted: Params,
  row: (record: Record, id: number, online_id: number) => EntryRow,
): Promise<FoundRecord[]> {
  type Reply = Record &
    Pick<FoundRecord, 'barcode' | 'bezeichnung2'> & { readonly id: number | string };
  const { eq } = await server.call<{ eq?: Reply[] | null }>(func, wanted, { mayLack: ['eq'] });
  return (eq ?? []).map((record) => {
    const id = Number(record.id);
    const { barcode, bezeichnung2 } = record;
    return { ...row(record, id, id), id, barcode, bezeichnung2, list: 0 };
  });
}
