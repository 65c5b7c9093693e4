import type { Open, ShareMeasure } from './measure.ts';
import { openPage } from './page.ts';

/** What the way through the app's database service adds to SQLite. */
export const open: Open = async (browser) => {
  const page = await openPage(browser, 'database-page');
  return () => page.evaluate<ShareMeasure[]>('run()');
};
