import { startServer } from '../../server/server.ts';
import type { Measure, Open } from './measure.ts';
import { openPage } from './page.ts';

/** A large account that replaces itself: 20,000 installations and over 100,000 field values. */
export const open: Open = async (browser) => {
  const server = await startServer({ scale: 20_000 });
  const page = await openPage(browser, 'download-page');
  await page.evaluate(`signIn(${JSON.stringify(server.url)})`);
  return () => page.evaluate<Measure[]>('run()');
};
