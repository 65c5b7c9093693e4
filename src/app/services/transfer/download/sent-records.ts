import type { Entries } from '../../../platform/sqlite/records';
import type { Server } from '../../server/call';

/** Meters or equipment as the server sends them, and the values of their fields. */
export interface SentRecords {
  readonly dataeq: readonly Entries[];
  readonly spezeq?: readonly Entries[] | null;
}

export type StockCall = 'downloadEnergieAll' | 'downloadEqAll';

/** Asks for the records with these ids, which others don't hold, or for the whole stock. */
export function sentRecords(
  server: Server,
  func: 'downloadEnergie' | 'downloadEq' | StockCall,
  ids: readonly number[] = [],
): Promise<SentRecords> {
  return server.call<SentRecords>(
    func,
    {},
    { body: { data1: ids }, lists: ['dataeq'], mayLack: ['spezeq'] },
  );
}
