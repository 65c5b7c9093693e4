import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { basename, join } from 'node:path';

import { build } from 'esbuild';
import type { BrowserContext, Page } from 'playwright-core';

const ROOT = join(import.meta.dirname, '../..');
const WASM = join(ROOT, 'node_modules/@sqlite.org/sqlite-wasm/dist/sqlite3.wasm');

export interface ServedPage {
  readonly url: string;
  close(): void;
}

/** Serves an empty page that runs the code: services of the app, built for production, without its pages. */
export async function servePage(code: string, ...workers: string[]): Promise<ServedPage> {
  const { outputFiles } = await build({
    stdin: {
      // Angular's services are compiled on the page: no template is there to slow it down.
      contents: `import '@angular/compiler';${code}`,
      resolveDir: ROOT,
      loader: 'ts',
      sourcefile: 'page.ts',
    },
    entryPoints: ['src/app/platform/sqlite/sqlite.worker.ts', ...workers],
    entryNames: '[name]',
    outdir: '/',
    absWorkingDir: ROOT,
    tsconfigRaw: { compilerOptions: { experimentalDecorators: true } },
    define: { ngDevMode: 'false' },
    bundle: true,
    minify: true,
    format: 'esm',
    write: false,
  });
  const files = new Map(
    outputFiles.map(({ path, contents }) => [`/${basename(path, '.js')}`, contents]),
  );
  const server = createServer(({ url = '/' }, response) => {
    const script = files.get(url);
    if (url === '/') {
      response
        .setHeader('content-type', 'text/html')
        .end('<script type="module" src="/stdin"></script>');
    } else if (url === '/sqlite3.wasm') {
      response.setHeader('content-type', 'application/wasm').end(readFileSync(WASM));
    } else if (script) {
      response.setHeader('content-type', 'text/javascript').end(script);
    } else {
      response.writeHead(404).end();
    }
  });
  await once(server.listen(0), 'listening');
  return {
    url: `http://localhost:${(server.address() as AddressInfo).port}/`,
    close: () => {
      server.closeAllConnections();
      server.close();
    },
  };
}

/** Opens a page that runs the file of this folder; what that exports is global there. */
export async function openPage(browser: BrowserContext, file: string): Promise<Page> {
  const { url } = await servePage(
    `import * as page from './scripts/bench/${file}'; Object.assign(globalThis, page);`,
    'scripts/bench/sqlite-alone.ts',
  );
  const page = await browser.newPage();
  await page.goto(url);
  await page.waitForFunction('globalThis.run');
  return page;
}

/**
 * Puts the page under an address of the app, because only pages of one address share a device.
 * Completes with what takes it away.
 */
export async function serveInApp(
  context: BrowserContext,
  served: ServedPage,
  name: string,
): Promise<() => Promise<void>> {
  const own = new RegExp(`/(${name}|stdin|sqlite-alone|sqlite\\.worker|sqlite3\\.wasm)$`);
  await context.route(own, async (route) => {
    const { pathname } = new URL(route.request().url());
    const reply = await fetch(new URL(pathname.replace(name, ''), served.url));
    const contentType = reply.headers.get('content-type') ?? '';
    await route.fulfill({ contentType, body: Buffer.from(await reply.arrayBuffer()) });
  });
  return () => context.unroute(own);
}
