import type { Entries } from '../../platform/sqlite/records';
import type { Server } from './call';

type CodeCall = 'loadEnergie' | 'loadEq';

/** The record with a code; null where the server has none, nothing where its answer doesn't say. */
export async function replyToCode(
  server: Server,
  func: CodeCall,
  barcode: string,
): Promise<Entries | null | undefined> {
  const { eq } = await server.call<{ eq?: Entries | null }>(func, { barcode }, { tested: true });
  // "none" comes as an empty list, or as a no
  return eq === undefined || Number(eq?.['id']) ? eq : null;
}

/**
 * Asks the server for the record with a code; nothing when that is another one than the wanted. The
 * entries in `numbers` may come as texts.
 */
export async function recordByCode<R>(
  server: Server,
  func: CodeCall,
  numbers: readonly (keyof R & string)[],
  barcode: string | null,
  id?: number,
): Promise<R | undefined> {
  // the server would find one of those without a code
  if (!barcode) return undefined;
  const eq = await replyToCode(server, func, barcode);
  if (!eq || (id && Number(eq['id']) !== id)) return undefined;
  return serverRecord(eq, numbers);
}

/** The record has the server's id as `id` and `online_id`. */
export function serverRecord<R>(
  { spez: _spez, ...reply }: Entries,
  numbers: readonly (keyof R & string)[],
): R {
  const online_id = Number(reply['id']);
  const counted = Object.fromEntries(numbers.map((name) => [name, Number(reply[name]) || 0]));
  return { ...reply, ...counted, id: online_id, online_id } as R;
}
