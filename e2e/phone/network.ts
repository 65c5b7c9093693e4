import { readFile } from 'node:fs/promises';
import { createServer, request } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import { type AddressInfo } from 'node:net';

import { AppFiles } from '../../server/app-files';
import type { PhoneKind } from './native';

/** The app's address on Android. */
export const ORIGIN = 'https://localhost';
/** Where the app finds the phone's own files. */
const ON_PHONE = '/_capacitor_file_';

/**
 * An iPhone's app lives at "capacitor://localhost", which Chromium can't open. So the app is at Android's
 * address there too, but the server hears the iPhone's and has to allow that one.
 */
const HEARD = { android: ORIGIN, ios: 'capacitor://localhost' };

interface Settings {
  readonly kind: PhoneKind;
  /** The folder of the built app. */
  readonly app: string;
  /** The folder of the phone's own files. */
  readonly folder: string;
  /** The account's server, behind every address with plain http. */
  readonly server: string;
  /** A key with its certificate, which the browser is told to trust. */
  readonly certificate: string;
}

/** Stands between the browser and all that the app can reach, as its proxy. */
export async function startNetwork({ kind, app, folder, server, certificate }: Settings) {
  const appFiles = new AppFiles(app);
  const own = createSecureServer({ key: certificate, cert: certificate }, (asked, answer) => {
    const { pathname } = new URL(asked.url ?? '/', ORIGIN);
    if (!pathname.startsWith(ON_PHONE + folder)) return appFiles.answer(asked, answer, pathname);
    const path = decodeURIComponent(pathname.slice(ON_PHONE.length));
    return readFile(path).then(
      (content) => answer.end(content),
      () => answer.writeHead(404).end(),
    );
  });

  const { hostname, port } = new URL(server);
  const proxy = createServer((asked, answer) => {
    const { pathname, search } = new URL(asked.url ?? '/');
    const headers = { ...asked.headers };
    if (headers.origin === ORIGIN) headers.origin = HEARD[kind];
    const passed = request(
      { hostname, port, method: asked.method, path: pathname + search, headers },
      (reply) => {
        const allowed = reply.headers['access-control-allow-origin'];
        if (allowed === HEARD[kind]) reply.headers['access-control-allow-origin'] = ORIGIN;
        answer.writeHead(reply.statusCode!, reply.headers);
        reply.pipe(answer);
        reply.on('close', () => reply.complete || answer.destroy());
      },
    );
    passed.on('error', () => answer.destroy());
    answer.on('close', () => passed.destroy());
    asked.pipe(passed);
  });
  proxy.on('connect', ({ url }, socket) => {
    if (url === 'localhost:443') {
      socket.write('HTTP/1.1 200 OK\r\n\r\n');
      own.emit('connection', socket);
    } else socket.destroy();
  });
  await new Promise<void>((resolve) => proxy.listen(0, '127.0.0.1', resolve));

  return {
    proxy: `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`,
    close: () => {
      own.closeAllConnections();
      proxy.closeAllConnections();
      proxy.close();
    },
  };
}
