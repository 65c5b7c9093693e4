import { startServer } from '../../server/server.ts';
import type { Open, ScreenMeasure } from './measure.ts';
import { openPage } from './page.ts';

/** The upload of many rooms to the trial server. */
export const open: Open = async (browser) => {
  const server = await startServer({ scale: 1 });
  const page = await openPage(browser, 'master-data-page');
  await page.evaluate(`signIn(${JSON.stringify(server.url)})`);
  return () => page.evaluate<ScreenMeasure[]>('run()');
};
