import { createHash } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { type Environment, TRIAL_SERVER } from '../src/environments/settings.ts';
import { oldestSystems } from './systems.ts';

const INLINE_SCRIPT = /<script(?![^>]* src=)[^>]*>([^]*?)<\/script>/g;

/** Writes into the built start page which browsers it needs, and what it may load, run and call. */
export async function finishStartPage(folder: string, settings?: Environment): Promise<void> {
  const file = join(folder, 'index.html');
  const built = readFileSync(file, 'utf8');
  const { chrome, firefox, safari } = await oldestSystems();
  const needs = JSON.stringify({ chrome, firefox, safari });
  const page = put(built, '{ chrome: 0, firefox: 0, safari: 0 }', needs);

  const charset = '<meta charset="utf-8">';
  const policy = `<meta http-equiv="Content-Security-Policy" content="${policyFor(page, settings)}">`;
  const finished = put(page, charset, charset + policy);
  writeFileSync(file, finished);

  // The service worker keeps only files that are what its list says.
  const list = join(folder, 'ngsw.json');
  writeFileSync(list, put(readFileSync(list, 'utf8'), sha1(built), sha1(finished)));
}

export function policyFor(page: string, settings?: Environment): string {
  const scripts = [...page.matchAll(INLINE_SCRIPT)].map(
    ([, script = '']) => `'sha256-${createHash('sha256').update(script).digest('base64')}'`,
  );
  return [
    "default-src 'self'",
    // SQLite is WebAssembly in browsers.
    ["script-src 'self' 'wasm-unsafe-eval'", ...scripts].join(' '),
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data: blob:",
    "media-src 'self' data: blob:",
    // The account's server can be any with https.
    ["connect-src 'self' https: blob: data:", ...plainServers(settings)].join(' '),
    "worker-src 'self' blob:",
    "object-src 'none'",
    "base-uri 'self'",
    "form-action 'self'",
  ].join('; ');
}

/** Servers without https, which the app calls only if its settings name them. */
function plainServers(settings?: Environment): Iterable<string> {
  const { serverUrls, restoreUrl, demoUrl } = settings ?? { serverUrls: [TRIAL_SERVER] };
  const urls = [...serverUrls, restoreUrl, demoUrl].map((url) => URL.parse(url ?? ''));
  return new Set(urls.flatMap((url) => (url?.protocol === 'http:' ? [url.origin] : [])));
}

function put(text: string, old: string, next: string): string {
  if (!text.includes(old)) throw new Error(`The built app lacks ${old}`);
  return text.replace(old, () => next);
}

function sha1(text: string): string {
  return createHash('sha1').update(text).digest('hex');
}
