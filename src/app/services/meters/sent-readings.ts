import type { Db } from '../db/db.service';
import { among, qb } from '../db/statements';
import type { Server } from '../server/call';
import { sentRecords } from '../transfer/sent-records';
import { saveReadings } from './meters';
import { isSameReading, type Reading, readingsIn } from './readings';

const isNew = ({ online_id }: Reading): boolean => !Number(online_id);

/**
 * The server takes a reading without its id for a new one, and an upload whose answer got lost may have
 * left some there. Call it before these meters go up: what the server has gets its id here.
 */
export async function findSentReadings(
  db: Db,
  server: Server,
  ids: readonly number[],
): Promise<void> {
  const known = qb
    .selectFrom('vrk_energie')
    .select(['id', 'online_id', 'verbrauch'])
    .where('online_id', '>', 0)
    .where('id', 'in', among(ids));
  const read = (await db.query(known)).rows.flatMap((meter) => {
    const readings = readingsIn(meter.verbrauch);
    return readings?.some(isNew) ? [{ ...meter, readings }] : [];
  });
  if (!read.length) return;

  const { dataeq } = await sentRecords(
    server,
    'downloadEnergie',
    read.map(({ online_id }) => online_id!),
  );
  for (const { id, online_id, readings } of read) {
    const meter = dataeq.find((each) => Number(each['id']) === online_id);
    const there = readingsIn(String(meter?.['verbrauch'] ?? '')) ?? [];
    const now = readings.map(
      (reading) =>
        (isNew(reading) && there.find((each) => isSameReading(each, reading))) || reading,
    );
    if (now.some((reading, i) => reading !== readings[i]))
      await saveReadings(db, id, JSON.stringify(now), false);
  }
}
