import type { Status } from '../../services/evaluation/status';
import { getClass } from '../../services/tools/traffic-light';
import type { EntryRow } from './rows';

/** Numbers of five digits need a second line. */
const BREAK = '\u200b';

/** How far an evaluation is, as its row shows it. */
export function progressOf({ ctaf, totf, totu }: Status): EntryRow['progress'] {
  return { cls: getClass(ctaf, totf), text: [ctaf, totf, totu].join(`/${BREAK}`) };
}
