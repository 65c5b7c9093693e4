import type { Entries } from '../../platform/sqlite/records';
import { replyList } from '../db/reply-list';
import { defectPictures } from '../pictures/record-pictures';
import type { Server } from '../server/call';
import type { Delivery } from './delivery';
import { recordDelivery } from './record-delivery';

const COLUMNS = replyList(
  'data',
  'vrk_mangel',
  'id online_id objekt_id gebaeude_id raum_id anlage_id teil_id ersteller_id tech_id status adress_id bilder ihtermin mangeltech_id zb_id qs_id qc_id mangel_prio eskuser1 eskuser2 eskuser3 eskuser4 bezeichnung bemerkung_nf1 bemerkung_nf2 tech_name datum_ma datum bilderliste mangeltyp anmerkung begruendung',
);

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
