import { ACCOUNT_LISTS } from '../../src/app/pages/home/account/download/account-lists';
import { AccountDownload } from '../../src/app/pages/home/account/download/account-download.service';
import { Server } from '../../src/app/services/server/call';
import type { Measure } from './measure';
import { call, signInAt, startServices } from './services';

// Shows the progress, as the app's overlay does.
const injector = await startServices({
  setwait: (text = '') => (document.body.textContent = text),
});
const server = injector.get(Server);

let reply: Blob | undefined;

export const signIn = (url: string) => signInAt(url, injector);

export async function run(): Promise<Measure[]> {
  reply ??= await server.blob('loadDB', {}, { body: {} });
  const { id } = await call('readRecords', reply);
  const inserts = ACCOUNT_LISTS.map(([{ insert }]) => insert);
  const tables = ACCOUNT_LISTS.map(([{ table }]) => table);
  const alone = await call('insertAlone', { id, inserts, tables });
  await call('forgetRecords', id);

  performance.clearResourceTimings();
  const frames = [performance.now()];
  let measuring = true;
  const next = (time: number) => {
    frames.push(time);
    if (measuring) requestAnimationFrame(next);
  };
  requestAnimationFrame(next);
  await injector.get(AccountDownload).run();
  const end = performance.now();
  measuring = false;

  const requests = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
  const start = requests.find(({ name }) => name.includes('loadDB'))!.responseEnd;
  const during = [...frames.filter((time) => time > start && time < end), end];
  const gaps = during.map((time, i) => time - (during[i - 1] ?? start));
  return [
    {
      name: '20,000 installations from the reply to the usable app',
      ms: end - start,
      alone,
      bar: 1.5,
    },
    { name: 'The longest time without a new frame meanwhile', ms: Math.max(...gaps), limit: 100 },
  ];
}
