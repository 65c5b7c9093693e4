import type { Server } from '../../server/call';
import type { Delivery } from '../delivery';

/** Stands in until packages can be stored. */
export async function fetchServiceChecks(
  _server: Server,
  _packages: readonly number[],
): Promise<Delivery> {
  return {
    clashes: async () => [],
    store: async () => ({ count: 0, locks: {}, pictures: [] }),
  };
}
