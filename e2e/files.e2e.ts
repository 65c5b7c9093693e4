import type { Page } from 'playwright-core';
import { afterAll, beforeAll } from 'vitest';

import { type ServedPage, serveInApp, servePage } from '../scripts/bench/page.ts';
import type { Camera } from '../src/app/platform/camera';
import type { Files } from '../src/app/platform/files';
import { phoneOf } from './phone/phone';
import { expect, test } from './setup';

declare const camera: Camera;
declare const files: Files;

const PAGE = `
  import { provideZonelessChangeDetection } from '@angular/core';
  import { createApplication } from '@angular/platform-browser';
  import { Camera } from './src/app/platform/camera';
  import { Files } from './src/app/platform/files';
  const { injector } = await createApplication({ providers: [provideZonelessChangeDetection()] });
  Object.assign(globalThis, { camera: injector.get(Camera), files: injector.get(Files) });
`;

let served: ServedPage;
beforeAll(async () => (served = await servePage(PAGE)));
afterAll(() => served.close());

async function start(page: Page): Promise<void> {
  await page.goto('/files');
  await page.waitForFunction(() => 'files' in globalThis);
}

/** `tab` has nothing but the services open. */
const it = test.extend('tab', async ({ context }) => {
  await serveInApp(context, served, 'files');
  const tab = await context.newPage();
  await start(tab);
  return tab;
});

it('keeps photos through a move of their folder and a restart @phones', async ({ tab }) => {
  const phone = phoneOf(tab);
  if (phone) phone.view.pictures = [Buffer.from('camera')];
  await tab.evaluate(async (onPhone) => {
    for (const folder of ['Tarvo', 'Tarvo/raeume', 'Tarvo/raeume/r1', 'Tarvo/raeume/r1'])
      await files.createFolder(folder);
    await Promise.all(
      Array.from({ length: 200 }, (_, i) =>
        files.write(`Tarvo/raeume/r1/${1000 + i}.jpg`, new Blob([`photo ${i}`])),
      ),
    );
    await files.write('Tarvo/raeume/r1/1000.jpg', 'new');
    const taken = onPhone ? await camera.take(100) : URL.createObjectURL(new Blob(['camera']));
    await files.copy(taken!, 'Tarvo/raeume/r1/2.jpg');
    await files.moveFolder('Tarvo/raeume/r1', 'Tarvo/raeume/r77');
  }, !!phone);
  await start(tab);
  const { folder, ...found } = await tab.evaluate(async () => {
    const folder = await files.dataFolder();
    const list = await files.list(`${folder}Tarvo/raeume/r77/`);
    const url = await files.url(list[0].nativeURL);
    const shown = await (await fetch(url)).text();
    return {
      folder,
      old: await files.list('Tarvo/raeume/r1'),
      count: list.length,
      first: list[0],
      read: [shown, await (await files.read('Tarvo/raeume/r77/2.jpg')).text()],
    };
  });
  const first = 'Tarvo/raeume/r77/1000.jpg';
  expect(found).toEqual({
    old: [],
    count: 201,
    first: { name: '1000.jpg', isFile: true, nativeURL: folder + first },
    read: ['new', 'camera'],
  });
});

it('refuses what would lose a file, and changes nothing @phones', async ({ tab }) => {
  const outcome = await tab.evaluate(async () => {
    await files.createFolder('a');
    await files.createFolder('a/b');
    await files.write('a/b/1', 'one');
    const steps: Record<string, () => Promise<unknown>> = {
      'folder without parent': () => files.createFolder('x/y'),
      'file without folder': () => files.write('x/1', ''),
      'file in place of a folder': () => files.write('a/b', ''),
      'folder in place of a file': () => files.createFolder('a/b/1'),
      'move onto a folder': () => files.moveFolder('a/b', 'a'),
      'move into itself': () => files.moveFolder('a', 'a/b/a'),
      'missing photo onto a file': () => files.copy('a/b/2', 'a/b/1'),
      'folder as a file': () => files.removeFile('a/b'),
      'missing file': () => files.removeFile('a/b/2'),
      'missing folder': () => files.removeFolder('x'),
      'the data folder': () => files.removeFolder(''),
      'way out': () => files.read('a/../../1'),
    };
    const done = [];
    for (const [name, step] of Object.entries(steps))
      if (
        await step().then(
          () => true,
          () => false,
        )
      )
        done.push(name);
    const kept = await (await files.read('a/b/1')).text();
    await files.removeFolder('a');
    return { done, kept, left: await files.list('') };
  });
  expect(outcome).toEqual({ done: [], kept: 'one', left: [] });
});
