import type { Entries } from '../../platform/sqlite/records';
import type { Server } from './call';

type Call = 'loadEnergie' | 'loadEq';

/** Somebody stands before it with the scanner: without an answer for so long (ms) none comes. */
const PATIENCE = 20_000;

/** The record as the server has it; `null` when it has none, and nothing when the answer doesn't say. */
export async function askForCode(
  server: Server,
  func: Call,
  barcode: string,
  patience = PATIENCE,
): Promise<Entries | null | undefined> {
  const { eq } = await server.call<{ eq?: Entries | readonly never[] | false | null }>(
    func,
    { barcode },
    { tested: true, patience },
  );
  if (eq === undefined) return undefined;
  return eq && !Array.isArray(eq) && Number((eq as Entries)['id']) ? (eq as Entries) : null;
}

/**
 * Asks the server for the record with a code; nothing when that is another one than the wanted. The
 * entries in `numbers` may come as texts.
 */
export async function recordByCode<R>(
  server: Server,
  func: Call,
  numbers: readonly (keyof R & string)[],
  barcode: string | null,
  id?: number,
): Promise<R | undefined> {
  // the server would find one of those without a code
  if (!barcode) return undefined;
  const found = await askForCode(server, func, barcode);
  if (!found || (id && Number(found['id']) !== id)) return undefined;
  return serverRecord(found, numbers);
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
