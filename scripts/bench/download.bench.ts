import { startServer } from '../../server/server.ts';
import type { Measure, Open } from './measure.ts';
import { servePage } from './page.ts';

/** A large account that replaces itself: 20,000 installations and over 100,000 field values. */
export const open: Open = async (browser) => {
  const server = await startServer({ scale: 20_000 });
  const { url } = await servePage(
    `import { run, signIn } from './scripts/bench/download-page';
     Object.assign(globalThis, { run, signIn });`,
    'scripts/bench/sqlite-alone.ts',
  );
  const page = await browser.newPage();
  await page.goto(url);
  await page.waitForFunction('globalThis.signIn');
  await page.evaluate(`signIn(${JSON.stringify(server.url)})`);
  return () => page.evaluate<Measure[]>('run()');
};
