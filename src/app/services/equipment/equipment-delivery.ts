import type { Entries } from '../../platform/sqlite/records';
import { replyList } from '../db/reply-list';
import type { Server } from '../server/call';
import type { Delivery } from '../transfer/delivery';
import { recordDelivery } from '../transfer/record-delivery';

interface Reply {
  readonly dataeq: readonly Entries[];
  readonly spezeq?: readonly Entries[] | null;
}

const COLUMNS = replyList(
  'dataeq',
  'vrk_equipment',
  'online_id barcode rfid zustaendiger anzahl bezeichnung bezeichnung2 hersteller anmerkung objektlos erstellt_von erstellt_am zeitstempel bearbeitet_von objekt_id gebaeude_id raum_id geschoss id',
);

/** Asks for these items, which are locked with their delivery. What others have isn't sent. */
export async function fetchEquipment(server: Server, ids: readonly number[]): Promise<Delivery> {
  const reply = await server.call<Reply>(
    'downloadEq',
    {},
    { body: { data1: ids }, lists: ['dataeq'], mayLack: ['spezeq'] },
  );
  return equipmentDelivery(reply);
}

/** Asks for the whole stock. Inventories name its items by the server's ids. */
export async function fetchAllEquipment(server: Server) {
  const reply = await server.call<Reply>(
    'downloadEqAll',
    {},
    { body: { data1: [] }, lists: ['dataeq'], mayLack: ['spezeq'] },
  );
  const [e, s] = [reply.dataeq.length, reply.spezeq?.length ?? 0];
  return { delivery: equipmentDelivery(reply, true), e, s };
}

function equipmentDelivery({ dataeq, spezeq }: Reply, serverIds = false): Delivery {
  return recordDelivery({
    kind: 'equipment',
    lock: 'eq',
    columns: COLUMNS,
    records: dataeq.map((item) => ({ ...item, online_id: item['id'] })),
    values: spezeq,
    serverIds,
  });
}
