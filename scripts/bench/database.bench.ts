import type { Open, ShareMeasure } from './measure.ts';
import { servePage } from './page.ts';

/** What the way through the app's database service adds to SQLite. */
export const open: Open = async (browser) => {
  const { url } = await servePage(
    `import { run } from './scripts/bench/database-page'; Object.assign(globalThis, { run });`,
    'scripts/bench/sqlite-alone.ts',
  );
  const page = await browser.newPage();
  await page.goto(url);
  await page.waitForFunction('globalThis.run');
  return () => page.evaluate<ShareMeasure[]>('run()');
};
