import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';

import { build } from 'esbuild';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect } from 'vitest';

import type { Camera } from '../src/app/platform/camera';
import type { FileOpener } from '../src/app/platform/file-opener';
import type { Files } from '../src/app/platform/files';
import type { fileForm as FileForm, Http } from '../src/app/platform/http';
import type { Store } from '../src/app/platform/store';
import { onPhone, test } from './setup';

beforeEach(({ skip }) => skip(onPhone, 'the services as browsers have them'));

declare const camera: Camera;
declare const files: Files;
declare const fileForm: typeof FileForm;
declare const http: Http;
declare const opener: FileOpener;
declare const store: Store;

/** The services of the app as they are, without its pages. */
const PAGE = `
  import '@angular/compiler';
  import { provideZonelessChangeDetection } from '@angular/core';
  import { createApplication } from '@angular/platform-browser';
  import { Camera } from './src/app/platform/camera';
  import { FileOpener } from './src/app/platform/file-opener';
  import { Files } from './src/app/platform/files';
  import { fileForm, Http } from './src/app/platform/http';
  import { Store } from './src/app/platform/store';
  const { injector } = await createApplication({ providers: [provideZonelessChangeDetection()] });
  const store = injector.get(Store);
  await store.load();
  Object.assign(globalThis, {
    camera: injector.get(Camera),
    fileForm,
    files: injector.get(Files),
    http: injector.get(Http),
    opener: injector.get(FileOpener),
    store,
  });
`;

const LETTERS = 'x'.repeat(400_000);

type Answer = (reply: ServerResponse, request: IncomingMessage) => unknown;

const ANSWERS: Record<string, Answer> = {
  '/good': (reply) => reply.end('{"verified":"ok"}'),
  '/wifi': (reply) => reply.end('<html>Please log in</html>'),
  '/refused': (reply) => reply.writeHead(500).end('{"message":"Wartung"}'),
  '/silent': () => undefined,
  '/half': (reply) => reply.write('{"verified":'),
  '/cut': (reply) =>
    reply.writeHead(200, { 'content-length': 99 }).write('{', () => reply.destroy()),
  '/slow': async (reply) => {
    reply.setHeader('content-type', 'application/json'); // or the browser waits to guess the type
    for (const letter of '"slow"') {
      await wait(400);
      reply.write(letter);
    }
    reply.end();
  },
  '/uphill': async (reply, request) => {
    for await (const _ of request) await wait(10);
    reply.end('"there"');
  },
  '/form': async (reply, request) =>
    reply.end(JSON.stringify((await text(request)).replace(/x{9,}/, (x) => String(x.length)))),
};

const OPEN = { 'Access-Control-Allow-Origin': '*' };

/** Servers that work at a call for minutes, and let all others wait. Here is what they give for a file. */
const BUSY: Record<string, Answer> = {
  unreadable: (reply) =>
    reply
      .writeHead(404, { 'Content-Type': 'text/html', 'X-Content-Type-Options': 'nosniff' })
      .end(),
  secluded: (reply) =>
    reply.writeHead(404, { ...OPEN, 'Cross-Origin-Resource-Policy': 'same-origin' }).end(),
  'leading-nowhere': (reply) =>
    reply.writeHead(302, { ...OPEN, Location: 'http://localhost:1/' }).end(),
  // files of a session wait too
  localhost: (reply, { headers }) => headers.cookie || reply.end(),
  dead: () => undefined,
};

let script = '';
const server = createServer((request, reply) => {
  const path = request.url?.split('?')[0] ?? '';
  if (path === '/')
    reply
      .setHeader('content-type', 'text/html')
      .end('<script src="app.js" type="module"></script>');
  else if (path === '/app.js') reply.setHeader('content-type', 'text/javascript').end(script);
  else if (path in ANSWERS) ANSWERS[path](reply, request);
  else if (path === '/favicon.ico') BUSY[request.headers.host!.split(/[.:]/)[0]]?.(reply, request);
  else reply.writeHead(404).end();
});

beforeAll(async () => {
  const { outputFiles } = await build({
    stdin: { contents: PAGE, resolveDir: join(import.meta.dirname, '..'), loader: 'ts' },
    tsconfigRaw: { compilerOptions: { experimentalDecorators: true } },
    bundle: true,
    format: 'esm',
    write: false,
  });
  script = outputFiles[0].text;
  await once(server.listen(0), 'listening');
});

afterAll(() => {
  server.closeAllConnections();
  server.close();
});

async function start(page: Page): Promise<void> {
  await page.goto(`http://localhost:${(server.address() as AddressInfo).port}/`);
  await page.waitForFunction(() => 'store' in globalThis);
}

/** `tab` is a fresh browser that has nothing but the services open. */
const it = test.extend('tab', async ({ browser }, { onCleanup }) => {
  const context = await browser.newContext();
  onCleanup(() => context.close());
  const tab = await context.newPage();
  await start(tab);
  return tab;
});

it('keeps the login token through a restart, unreadable in the stored texts', async ({ tab }) => {
  const stored = await tab.evaluate(async () => {
    void store.set('token', 'old');
    await Promise.all([store.set('token', 'secret-token'), store.set('usr', 'demo')]);
    return JSON.stringify(localStorage);
  });
  expect(stored).toContain('demo');
  expect(stored).not.toContain('secret');

  const other = await tab.context().newPage();
  await start(other);
  await other.waitForFunction(() => store.get('token') === 'secret-token');
  await tab.evaluate(() => store.set('token', 'newer'));
  await other.waitForFunction(() => store.get('token') === 'newer');
  await tab.evaluate(() => store.remove('token'));
  await other.waitForFunction(() => store.get('token') === null && store.get('usr') === 'demo');
});

it('ends every call, and tells what went wrong without the address', async ({ tab }) => {
  const outcome = await tab.evaluate(async (letters) => {
    const address = (path: string) => `${location.origin}${path}?token=secret`;
    const ended = (call: Promise<unknown>) =>
      call.then(
        (reply) => ({ reply }),
        (error) => ({ ...error, text: String(error) + error.stack.includes('secret') }),
      );
    const get = (path: string) => ended(http.json(address(path), { patience: 1500 }));
    const sent: number[] = [];
    const body = fileForm(new Blob([letters], { type: 'image/jpeg' }), 'bild.jpg');
    const photo = fileForm(new Blob([new Uint8Array(24_000_000)]), 'gross.jpg');
    const calls = {
      good: get('/good'),
      slow: get('/slow'),
      wifi: get('/wifi'),
      refused: get('/refused'),
      silent: get('/silent'),
      half: get('/half'),
      cut: get('/cut'),
      unreachable: ended(http.json('http://localhost:1/?token=secret')),
      aborted: ended(http.json(address('/silent'), { signal: AbortSignal.timeout(50) })),
      uphill: ended(http.json(address('/uphill'), { body: photo, patience: 2000 })),
      form: ended(http.json(address('/form'), { body, onSent: (percent) => sent.push(percent) })),
    };
    const replies = await Promise.all(Object.values(calls));
    return { ...Object.fromEntries(Object.keys(calls).map((name, i) => [name, replies[i]])), sent };
  }, LETTERS);
  const failure = (kind: string, more = {}) =>
    expect.objectContaining({ kind, text: `HttpError: HTTP: ${kind}false`, ...more });
  expect(outcome).toEqual({
    good: { reply: { verified: 'ok' } },
    slow: { reply: 'slow' },
    wifi: failure('notJson'),
    refused: failure('status', { text: 'HttpError: HTTP 500false', serverMessage: 'Wartung' }),
    silent: failure('stalled'),
    half: failure('stalled'),
    cut: failure('offline'),
    unreachable: failure('offline'),
    aborted: failure('aborted'),
    uphill: { reply: 'there' },
    form: {
      reply: expect.stringMatching(/name="file"; filename="bild.jpg"[^]*octet-stream\s+400000\s/),
    },
    sent: expect.arrayContaining([100]),
  });
});

it('waits for a server that works for minutes, but not on a dead line', async ({ tab }) => {
  await tab.clock.install();
  await tab.evaluate((names) => {
    document.cookie = 'session=1';
    const ended: string[] = [];
    for (const name of names) {
      const host = name === 'localhost' ? location.host : `${name}.${location.host}`;
      http
        .json(`http://${host}/silent?token=secret`, { patience: 300_000, withCredentials: true })
        .catch(({ kind }) => ended.push(`${name} ${kind}`));
    }
    Object.assign(globalThis, { ended });
  }, Object.keys(BUSY));
  for (let seconds = 0; seconds < 80; seconds += 20) {
    await tab.clock.runFor(20_000);
    await wait(500);
  }
  expect(await tab.evaluate('ended')).toEqual(['dead stalled']);
});

it('takes pictures over in their order, small enough, and tells of those it left out', async ({
  tab,
  browser,
}) => {
  const picture = async (name: string, width: number, height: number) => {
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"/>`;
    const drawn = await browser.newPage({ viewport: { width, height } });
    await drawn.setContent(svg);
    const buffer = await drawn.screenshot();
    await drawn.close();
    return { name, mimeType: 'image/png', buffer };
  };
  const broken = { name: '2.jpg', mimeType: 'image/jpeg', buffer: Buffer.from('no picture') };
  const chosen = [await picture('1', 1600, 400), broken, await picture('3', 90, 120)];
  tab.on('filechooser', (chooser) => chooser.setFiles([...chosen, broken]));
  const picked = await tab.evaluate(async () => {
    const { pictures, leftOut } = await camera.pick(3);
    const sizes = [];
    for (const picture of pictures) {
      const { width, height } = await createImageBitmap(picture);
      sizes.push([picture.type, width, height]);
    }
    return { sizes, leftOut };
  });
  expect(picked).toEqual({
    sizes: [
      ['image/jpeg', 800, 200],
      ['image/jpeg', 90, 120],
    ],
    leftOut: 2,
  });
});

it('shows harmless files and hands over all others as downloads', async ({ tab }) => {
  const open = (type: string) =>
    tab.evaluate(async (type) => {
      await files.write('plan.x', '<svg xmlns="http://www.w3.org/2000/svg" />');
      await opener.open('plan.x', type);
    }, type);
  const [shown] = await Promise.all([tab.waitForEvent('popup'), open('image/png')]);
  expect(shown.url()).toMatch(/^blob:/);
  const [loaded] = await Promise.all([tab.waitForEvent('download'), open('image/svg+xml')]);
  expect(loaded.suggestedFilename()).toBe('plan.x');
});
