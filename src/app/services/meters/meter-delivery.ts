import type { Entries } from '../../platform/sqlite/records';
import { replyList } from '../db/reply-list';
import type { Server } from '../server/call';
import type { Delivery } from '../transfer/delivery';
import { recordDelivery } from '../transfer/record-delivery';
import { setBezeichnung } from './designation';

/** Meters as the server sends them, and the values of their fields. */
export interface MeterReply {
  readonly dataeq: readonly Entries[];
  readonly spezeq?: readonly Entries[] | null;
}

const COLUMNS = replyList(
  'dataeq',
  'vrk_energie',
  'online_id barcode e_datensammler e_bezeichnung e_faktor tech_id tech_id2 objekt_id geb_id raum_id anlage_id e_datumerstellt e_usererstellt adress_id verbrauch id',
);

/** Asks for these meters. What others have isn't sent. */
export function sentMeters(server: Server, ids: readonly number[]): Promise<MeterReply> {
  return server.call<MeterReply>(
    'downloadEnergie',
    {},
    { body: { data1: ids }, lists: ['dataeq'], mayLack: ['spezeq'] },
  );
}

/** Each meter is here once, by the path that the server doesn't send. */
export function meterDelivery({ dataeq, spezeq }: MeterReply): Delivery {
  const records = dataeq.map((meter) => ({ ...meter, online_id: meter['id'] }));
  const delivery = recordDelivery({
    kind: 'energie',
    lock: 'energie',
    columns: COLUMNS,
    records,
    values: spezeq,
    owner: 'e_id',
  });
  return {
    ...delivery,
    async store(tx, stay) {
      const stored = await delivery.store(tx, stay);
      const ids = records.map(({ online_id }) => Number(online_id));
      await tx.query(setBezeichnung('online_id', ids));
      return stored;
    },
  };
}
