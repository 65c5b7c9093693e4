import { EQUIPMENT } from '../records/equipment';
import type { Server } from '../server/call';
import type { Delivery } from '../transfer/download/delivery';
import { recordDelivery, type RecordReply } from '../transfer/download/record-delivery';
import { type SentRecords, sentRecords } from '../transfer/download/sent-records';

const COLUMNS = EQUIPMENT.replyList('dataeq');

/** Asks for these items. */
export async function fetchEquipment(server: Server, ids: readonly number[]): Promise<Delivery> {
  return equipmentDelivery(await sentRecords(server, 'downloadEq', ids), { lock: 'eq' });
}

/** Inventories name the items of the whole stock by the server's ids. */
export const equipmentStockDelivery = (reply: SentRecords) =>
  equipmentDelivery(reply, { serverIds: true });

function equipmentDelivery(
  { dataeq, spezeq }: SentRecords,
  keeping: Pick<RecordReply, 'lock' | 'serverIds'>,
): Delivery {
  return recordDelivery({
    kind: 'equipment',
    columns: COLUMNS,
    records: dataeq.map((item) => ({ ...item, online_id: item['id'] })),
    values: spezeq,
    ...keeping,
  });
}
