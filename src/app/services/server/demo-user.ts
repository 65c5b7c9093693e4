import type { Store } from '../../platform/store';

/** The account for looking around. Its work is never uploaded. */
export const DEMO_USER = 'demo';

export function isDemo(store: Store): boolean {
  return store.get('usr') === DEMO_USER;
}
