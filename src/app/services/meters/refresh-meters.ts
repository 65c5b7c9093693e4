import type { DbService } from '../db/db.service';
import { among, qb } from '../db/statements';
import type { Server } from '../server/call';
import { sentRecords } from '../transfer/download/sent-records';
import { meterDelivery } from './meter-delivery';
import { noteState, onlyRead } from './meter-state';
import { saveReadings } from './meters';
import { readingsIn, recounted, withNew } from './readings';

/**
 * Call it before these meters go up: they take the place of what the server has. The readings of others
 * come to them, and those from here whose upload got no answer. Of a meter that was only read, all else
 * becomes as the server has it by now.
 */
export async function refreshMeters(
  db: DbService,
  server: Server,
  ids: readonly number[],
): Promise<void> {
  const known = qb
    .selectFrom('vrk_energie')
    .select(['id', 'online_id', 'e_faktor', 'verbrauch'])
    .where('online_id', '>', 0)
    .where('id', 'in', among(ids));
  const wanted = (await db.query(known)).rows.map(({ online_id }) => online_id!);
  if (!wanted.length) return;
  const { dataeq, spezeq } = await sentRecords(server, 'downloadEnergie', wanted);
  const sent = new Map(dataeq.map((meter) => [Number(meter['id']), meter]));

  await db.transaction(async (tx) => {
    const read = await onlyRead(tx, ids);
    const { rows } = await tx.query(known);
    const unchanged = dataeq.filter((meter) => read.has(Number(meter['id'])));
    await meterDelivery({ dataeq: unchanged, spezeq }, 'energie').store(tx, new Set());
    for (const { id, online_id, e_faktor, verbrauch } of rows) {
      const meter = sent.get(online_id!);
      const there = meter?.['verbrauch'] == null ? undefined : readingsIn(`${meter['verbrauch']}`);
      const here = readingsIn(verbrauch);
      const faktor = meter && read.has(online_id!) ? `${meter['e_faktor']}` : e_faktor;
      const now = there && here && JSON.stringify(recounted(withNew(there, here), faktor));
      await saveReadings(tx, id, now ?? verbrauch ?? '', false);
    }
    const again = rows.filter(({ online_id }) => read.has(online_id!)).map(({ id }) => id);
    await tx.querybatch(
      noteState('id IN (SELECT value FROM json_each(?))', [JSON.stringify(again)]),
    );
  });
}
