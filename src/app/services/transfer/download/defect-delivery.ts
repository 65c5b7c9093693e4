import type { Entries } from '../../../platform/sqlite/records';
import { defectPictures } from '../../pictures/record-pictures';
import { DEFECT } from '../../records/defects';
import type { Server } from '../../server/call';
import type { Delivery } from './delivery';
import { recordDelivery } from './record-delivery';

const COLUMNS = DEFECT.replyList('data');

export interface Defects {
  readonly data: readonly Entries[];
  readonly spez?: readonly Entries[] | null;
}

/** Asks for whole defects. The ids are those that were ticked in the two lists of a search. */
export function askForDefects(
  server: Server,
  data1: readonly number[],
  data2: readonly number[] = [],
): Promise<Defects> {
  const lists = { lists: ['data'], mayLack: ['spez'] } as const;
  return server.call<Defects>('downloadMst', { typ: 'mgl' }, { body: { data1, data2 }, ...lists });
}

/** Defects from the server, alone or with the evaluation that they were found in. */
export function defectDelivery(
  records: readonly Entries[],
  values?: readonly Entries[] | null,
): Delivery {
  return recordDelivery({
    kind: 'mangel',
    lock: 'mgl',
    pictures: defectPictures,
    columns: COLUMNS,
    records,
    values,
    owner: 'mangel_id',
  });
}
