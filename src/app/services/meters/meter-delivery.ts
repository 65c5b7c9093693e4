import { METER } from '../records/equipment';
import type { Server } from '../server/call';
import type { Delivery } from '../transfer/download/delivery';
import { recordDelivery } from '../transfer/download/record-delivery';
import { type SentRecords, sentRecords } from '../transfer/download/sent-records';
import { setBezeichnung } from './designation';

const COLUMNS = METER.replyList('dataeq');

/** Asks for these meters. */
export async function fetchMeters(server: Server, ids: readonly number[]): Promise<Delivery> {
  return meterDelivery(await sentRecords(server, 'downloadEnergie', ids), 'energie');
}

/**
 * Each meter is here once, by the path that the server doesn't send. Those of the whole stock have no
 * `lock`.
 */
export function meterDelivery({ dataeq, spezeq }: SentRecords, lock?: 'energie'): Delivery {
  const records = dataeq.map((meter) => ({ ...meter, online_id: meter['id'] }));
  const delivery = recordDelivery({
    kind: 'energie',
    lock,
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
