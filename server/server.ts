import { type IncomingMessage, type ServerResponse, createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

import type { Row, TableName } from '../src/app/services/db/schema.ts';
import { type Account, ACCOUNTS } from './accounts.ts';
import { type AnsweredCall, type Context, answerCall } from './answer.ts';
import { AppFiles } from './app-files.ts';
import type { CallName } from './calls/index.ts';
import { answerControl } from './control.ts';
import { type Fault, FaultSwitch } from './faults.ts';
import { portfolio } from './portfolio/portfolio.ts';
import { Store } from './store.ts';
import { TEST_PAGE, answerTestPage } from './test-page.ts';

interface ServerSettings {
  /** 0 takes a free one. */
  readonly port?: number;
  /** The address to listen on; "0.0.0.0" lets phones in. */
  readonly host?: string;
  /** The data file; `:memory:` forgets everything at the end. */
  readonly data?: string;
  /** How many installations a new data file gets. */
  readonly scale?: number;
  /** The folder of the built app, where there is one. */
  readonly app?: string;
  /** Opens the address `/control`, through which browser tests reach what `TrialServer` offers. */
  readonly control?: boolean;
  readonly accounts?: readonly Account[];
  readonly log?: (line: string) => void;
}

interface StoredPhoto {
  readonly kette: string;
  readonly name: string;
  readonly content: Uint8Array;
}

/** What somebody signed for: the ids of the activities, the picture as the device sent it. */
interface StoredSignature {
  readonly kind: 'akt';
  readonly ids: readonly number[];
  readonly image: string;
}

/** A key that was issued or came back, with the form as the device sent it. */
interface KeyMove {
  readonly call: 'saveAusgabe' | 'saveRueckgabe';
  readonly form: Readonly<Record<string, unknown>>;
}

export interface TrialServer {
  /** What a user types as server address; the demo's has `/demoapp` behind it. */
  readonly url: string;
  readonly calls: readonly AnsweredCall[];
  /** Lets the next calls of this name go wrong; "*" means any call. */
  fail(call: CallName | 'anmeldung' | '*', fault: Fault, times?: number): void;
  /** Takes back the faults that still wait. */
  heal(): void;
  rows<T extends TableName>(table: T): Row<T>[];
  photos(): StoredPhoto[];
  signatures(): StoredSignature[];
  keyMoves(): KeyMove[];
  /** Changes what the account's administrators have set; devices get it with their next download. */
  configure(key: string, value: string | number): void;
  close(): Promise<void>;
}

/** The demo account signs in under an address of its own. */
const CALL_PATHS = ['/login/index.php', '/demoapp/login/index.php'];

export async function startServer({
  port = 0,
  host = '127.0.0.1',
  data = ':memory:',
  scale = 300,
  app,
  control = false,
  accounts = ACCOUNTS,
  log = () => undefined,
}: ServerSettings = {}): Promise<TrialServer> {
  const store = new Store(data, portfolio(scale));
  const context: Context = { store, accounts, faults: new FaultSwitch(), calls: [], log };
  const files = app === undefined ? undefined : new AppFiles(app);

  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    // A server address that was typed with a slash at its end gives two. Browser tests use this
    // server as a proxy, which is asked with whole addresses.
    const address = new URL((request.url ?? '/').replace(/^\/+/, '/'), 'http://localhost');
    allowOtherOrigins(request, response);
    if (request.method === 'OPTIONS') response.writeHead(204).end();
    else if (CALL_PATHS.includes(address.pathname))
      await answerCall(context, request, response, address.searchParams);
    else if (control && address.pathname.startsWith('/control/'))
      await answerControl(server, request, response, address);
    else if (address.pathname === TEST_PAGE)
      answerTestPage(store, response, address.searchParams.get('xtoken') ?? '');
    else if (files) await files.answer(request, response, address.pathname);
    else response.writeHead(404).end('The app is not here: npm start\n');
  };

  const listener = createServer((request, response) => {
    answer(request, response).catch((error: unknown) => {
      log(`${request.method} failed: ${String(error)}`);
      if (!response.headersSent) response.writeHead(500);
      response.end();
    });
  });
  await new Promise<void>((resolve, reject) => {
    listener.once('error', reject).listen(port, host, resolve);
  });

  const server: TrialServer = {
    url: `http://localhost:${(listener.address() as AddressInfo).port}`,
    calls: context.calls,
    fail: (call, fault, times) => context.faults.set(call, fault, times),
    heal: () => context.faults.clear(),
    rows: (table) => store.rows(table),
    photos: () =>
      store
        .all<StoredPhoto>('SELECT kette, name, content FROM server_photos')
        .map((photo) => ({ ...photo })),
    signatures: () =>
      store
        .all<StoredSignature & { ids: string }>('SELECT kind, ids, image FROM server_signatures')
        .map(({ ids, ...signature }) => ({ ...signature, ids: JSON.parse(ids) as number[] })),
    keyMoves: () =>
      store
        .all<KeyMove & { form: string }>('SELECT call, form FROM server_key_moves ORDER BY id')
        .map(({ call, form }) => ({ call, form: JSON.parse(form) as KeyMove['form'] })),
    configure: (key, value) =>
      void store.run('UPDATE vrk_config SET value = ? WHERE key = ?', String(value), key),
    close: async () => {
      listener.closeAllConnections();
      await new Promise((resolve) => listener.close(resolve));
      store.close();
    },
  };
  return server;
}

/** The phone app and tests call from another origin, but always from this kind of address. */
function allowOtherOrigins(request: IncomingMessage, response: ServerResponse): void {
  const origin = request.headers.origin ?? '';
  response.setHeader('Vary', 'Origin');
  if (!/^(https?|capacitor):\/\/(localhost|127\.0\.0\.1)(:\d+)?$/.test(origin)) return;
  response.setHeader('Access-Control-Allow-Origin', origin);
  response.setHeader('Access-Control-Allow-Credentials', 'true');
  response.setHeader('Access-Control-Allow-Headers', 'Authorization, Content-Type');
  response.setHeader('Access-Control-Allow-Methods', 'GET, POST');
  response.setHeader('Access-Control-Max-Age', '600');
}
