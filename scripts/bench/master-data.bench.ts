import { startServer } from '../../server/server.ts';
import type { Open, ScreenMeasure } from './measure.ts';
import { servePage } from './page.ts';

/** The upload of many rooms to the trial server. */
export const open: Open = async (browser) => {
  const server = await startServer({ scale: 1 });
  const { url } = await servePage(
    `import * as page from './scripts/bench/master-data-page'; Object.assign(globalThis, page);`,
  );
  const page = await browser.newPage();
  await page.goto(url);
  await page.waitForFunction('globalThis.signIn');
  await page.evaluate(`signIn(${JSON.stringify(server.url)})`);
  return () => page.evaluate<ScreenMeasure[]>('run()');
};
