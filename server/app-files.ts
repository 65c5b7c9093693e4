import { readFile, stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, join, normalize } from 'node:path';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';

const TYPES: Readonly<Record<string, string>> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp3': 'audio/mpeg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webmanifest': 'application/manifest+json',
  '.woff2': 'font/woff2',
};
const COMPRESSED = /\.(css|html|m?js|json|map|svg|txt|wasm)$/;
const WORTH_COMPRESSING = 10_000;
/** The build puts a hash of the content into the names of its own files. */
const NEVER_CHANGES = /^[\\/][^\\/]+-[\w-]{8}\.(css|js)$/;

/** Serves the built app; a page address that names no file gets the app's start page. */
export class AppFiles {
  readonly #folder: string;
  readonly #compressed = new Map<string, Buffer>();

  constructor(folder: string) {
    this.#folder = folder;
  }

  async answer(request: IncomingMessage, response: ServerResponse, path: string): Promise<void> {
    const found = await this.#find(path);
    if (!found) {
      response.writeHead(404, { 'Content-Type': TYPES['.txt'] });
      response.end(path === '/' ? 'The app is not built yet: npm start\n' : 'Not found\n');
      return;
    }
    const { file, name, size, version } = found;
    response.setHeader('Content-Type', TYPES[extname(file)] ?? 'application/octet-stream');
    response.setHeader('X-Content-Type-Options', 'nosniff');
    response.setHeader('ETag', version);
    response.setHeader(
      'Cache-Control',
      NEVER_CHANGES.test(name) ? 'public, max-age=31536000, immutable' : 'no-cache',
    );
    if (request.headers['if-none-match'] === version) {
      response.writeHead(304).end();
      return;
    }
    response.appendHeader('Vary', 'Accept-Encoding');
    const compress =
      COMPRESSED.test(file) &&
      size > WORTH_COMPRESSING &&
      /\bgzip\b/.test(String(request.headers['accept-encoding']));
    const content = compress ? await this.#compress(file, version) : await readFile(file);
    if (compress) response.setHeader('Content-Encoding', 'gzip');
    response.writeHead(200, { 'Content-Length': content.length }).end(content);
  }

  async #find(path: string) {
    let name: string;
    try {
      name = normalize(decodeURIComponent(path));
    } catch {
      return undefined;
    }
    if (name.includes('\0') || name.split(/[\\/]/).includes('..')) return undefined;
    const file = join(this.#folder, extname(name) ? name : 'index.html');
    const info = await stat(file).catch(() => undefined);
    if (!info?.isFile()) return undefined;
    return { file, name, size: info.size, version: `"${info.size}-${Math.trunc(info.mtimeMs)}"` };
  }

  async #compress(file: string, version: string): Promise<Buffer> {
    const known = this.#compressed.get(file + version);
    if (known) return known;
    const content = await promisify(gzip)(await readFile(file));
    this.#compressed.set(file + version, content);
    return content;
  }
}
