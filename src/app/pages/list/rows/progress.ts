import type { Status } from '../../../services/evaluation/counts/status';
import { getClass } from '../../../services/evaluation/counts/traffic-light';
import type { EntryRow } from './rows';

/** Numbers of five digits need a second line. */
const BREAK = '\u200b';

export type Done = Pick<Status, 'ctaf' | 'totf'> &
  Partial<Status> & {
    /** The user has said so of all that there was to answer. */
    readonly irrelevant?: boolean;
  };

/** How far an evaluation is, as its row shows it. One of categories counts no elements. */
export function progressOf({ ctaf, totf, totu, irrelevant }: Done): EntryRow['progress'] {
  const counts = totu === undefined ? [ctaf, totf] : [ctaf, totf, totu];
  return { cls: getClass(ctaf, totf, irrelevant), text: counts.join(`/${BREAK}`) };
}
