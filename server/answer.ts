import type { IncomingMessage, ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';

import { type Account, accountOf, signIn } from './accounts.ts';
import { BadRequest, RawReply, type ReceivedFile, refusal } from './calls/call.ts';
import { CALLS } from './calls/index.ts';
import type { Fault, FaultKind, FaultSwitch } from './faults.ts';
import type { Store } from './store.ts';

/** What answering a call needs to know. */
export interface Context {
  readonly store: Store;
  readonly accounts: readonly Account[];
  readonly faults: FaultSwitch;
  readonly calls: AnsweredCall[];
  readonly log: (line: string) => void;
}

export interface AnsweredCall {
  readonly call: string;
  /** 0 when the line broke. */
  readonly status: number;
}

interface Work {
  readonly name: string;
  /** Whose login token came with the call. */
  readonly account: Account | undefined;
  readonly params: URLSearchParams;
  readonly body: Buffer;
  readonly contentType: string;
  /** What the log line says about the work. */
  readonly notes: string[];
  readonly fault: Fault | undefined;
}

interface Reply {
  readonly status: number;
  readonly body: unknown;
}

/** The app names itself so in every call. */
const CONTROLLER = 'PyyLvkltshmqjf826';

/** Several times the backup of a large account. */
const LARGEST_BODY = 256 * 2 ** 20;
const NO_BODY = Buffer.alloc(0);

/** Answers one call of the app, or lets it go wrong as a test has asked. */
export async function answerCall(
  context: Context,
  request: IncomingMessage,
  response: ServerResponse,
  params: URLSearchParams,
): Promise<void> {
  const { store, faults, calls, log } = context;
  const start = performance.now();
  const name = callName(params);
  const fault = faults.take(name);
  const notes = fault ? [`fault ${fault.kind}`] : [];

  if (fault?.kind === 'slow') await wait(fault.ms ?? 3000);
  const known = fault?.kind !== 'unknownToken';
  const account = known ? accountOf(store, params.get('token') ?? '') : undefined;
  const contentType = request.headers['content-type'] ?? '';
  const asked = { name, params, account, contentType, notes, fault };
  const size = Number(request.headers['content-length'] ?? 0);
  const cutRequest = fault?.kind === 'cutRequest';
  const atOnce = withoutBody(context, asked, size);
  const body = atOnce && !cutRequest ? NO_BODY : await bodyOf(request, cutRequest);
  let status = 0;
  if (body) {
    const reply = spoil(fault, atOnce ?? (() => work(store, { ...asked, body })));
    const cut = fault?.kind === 'cutReply';
    if (fault?.kind !== 'noReply') send(response, reply, fault?.kind);
    if (!cut && fault?.kind !== 'noReply') status = reply.status;
  }
  calls.push({ call: name, status });

  const user = accountOf(store, params.get('token') ?? '')?.user ?? '-';
  const time = `${Math.round(performance.now() - start)} ms`;
  log(
    `${new Date().toTimeString().slice(0, 8)}  ${user.padEnd(7)} ${name.padEnd(23)}${status || 'cut'} ${time.padStart(8)}  ${notes.join('; ')}`.trimEnd(),
  );
}

/** Names that this server doesn't know stay out of the log: they may hold anything. */
function callName(params: URLSearchParams): string {
  if (params.get('K') !== CONTROLLER) return 'unknown';
  if (params.get('action') === 'anmeldung') return 'anmeldung';
  const name = params.get('func') ?? '';
  return params.get('action') === 'call' && CALLS.has(name) ? name : 'unknown';
}

/**
 * The answer to what needs no body, and to what doesn't get to send one: strangers could fill the
 * memory with it.
 */
function withoutBody(
  { store, accounts }: Context,
  { name, params, account, notes }: Omit<Work, 'body'>,
  size: number,
): (() => Reply) | undefined {
  const refused = (status: number, body: object) => () => ({ status, body });
  if (name === 'anmeldung')
    return () => {
      const signed = signIn(store, accounts, params.get('user') ?? '', params.get('token') ?? '');
      notes.push(signed ? `${signed.account.user} signed in` : 'refused');
      const body = signed?.reply ?? refusal('Benutzername oder Passwort ist falsch.');
      return { status: 200, body };
    };
  const call = CALLS.get(name);
  if (!call) return refused(404, { message: 'Diesen Aufruf gibt es nicht.' });
  if (!account) return refused(call.statusOnly ? 403 : 200, refusal(EXPIRED));
  if (size > LARGEST_BODY) return refused(413, { message: 'Das ist zu groß für den Server.' });
  return undefined;
}

/** Nothing when the line broke on the way, or too much came without being announced. */
async function bodyOf(request: IncomingMessage, cut: boolean): Promise<Buffer | undefined> {
  const { socket, headers } = request;
  const half = Number(headers['content-length'] ?? 0) / 2;
  const parts: Buffer[] = [];
  let size = 0;
  try {
    for await (const part of request as AsyncIterable<Buffer>) {
      parts.push(part);
      size += part.length;
      if (cut && size >= half) break;
      if (size > LARGEST_BODY) return undefined;
    }
  } catch {
    return undefined;
  }
  if (!cut) return Buffer.concat(parts);
  socket.destroy();
  return undefined;
}

function spoil(fault: Fault | undefined, good: () => Reply): Reply {
  switch (fault?.kind) {
    case 'errorBefore':
      return { status: 500, body: { message: 'Interner Fehler' } };
    case 'errorAfter':
      good();
      return { status: 500, body: { message: 'Interner Fehler' } };
    case 'loginPage':
      return { status: 200, body: new RawReply(LOGIN_PAGE, 'text/html; charset=utf-8') };
    case 'emptyReply':
      good();
      return { status: 200, body: {} };
    case 'omits': {
      const { status, body } = good();
      const { ids } = body as { ids: { altID: unknown; typ?: string }[] };
      const omitted = ({ altID, typ }: (typeof ids)[number]) =>
        (!fault.id || Number(altID) === fault.id) && (!fault.typ || typ === fault.typ);
      return { status, body: { ids: ids.filter((pair) => !omitted(pair)) } };
    }
    case 'lacks': {
      const { status, body } = good();
      const parts = Object.entries(body as object).filter(([name]) => name !== fault.part);
      return { status, body: Object.fromEntries(parts) };
    }
    default:
      return good();
  }
}

/** A call that is known, by somebody who is. */
function work(store: Store, { name, account, params, notes, fault, ...sent }: Work): Reply {
  try {
    const isForm = sent.contentType.startsWith('multipart/form-data');
    const file = isForm ? fileOf(sent) : undefined;
    const all = isForm || !sent.body.length ? {} : jsonOf(sent.body);
    const data = fault?.kind === 'skips' ? without(all, fault.id) : all;
    const note = (text: string) => notes.push(text);
    const body = store.transaction(() =>
      CALLS.get(name)!({ store, account: account!, params, data, file, note }),
    );
    return { status: 200, body };
  } catch (error) {
    notes.push(String(error));
    if (error instanceof BadRequest) return { status: 400, body: { message: error.message } };
    return { status: 500, body: { message: 'Interner Fehler' } };
  }
}

const EXPIRED = 'Ihre Anmeldung ist abgelaufen. Bitte geben Sie Ihr Passwort neu ein.';

function jsonOf(body: Buffer): Record<string, unknown> {
  try {
    return JSON.parse(body.toString()) as Record<string, unknown>;
  } catch {
    throw new BadRequest('the body is no JSON');
  }
}

/**
 * The lists of a request without one record; its field values and answers find nothing to belong to.
 * Activities come as plain ids beside their tasks, in an object of their own.
 */
function without(data: Record<string, unknown>, id: number | undefined): Record<string, unknown> {
  const rest = (rows: unknown): unknown => {
    if (Array.isArray(rows)) return rows.filter((row) => idOf(row) !== id);
    return rows && typeof rows === 'object' ? without(rows as Record<string, unknown>, id) : rows;
  };
  return Object.fromEntries(
    Object.entries(data).map(([name, rows]) => [name, name.endsWith('spez') ? rows : rest(rows)]),
  );
}

/** Measures and tasks carry the device's id under names of their own, parts of a check go with it. */
function idOf(row: unknown): number {
  if (typeof row !== 'object') return Number(row);
  const { id, appmn_id, tx_id, quickcheck_id, auditid, aid, zb_id, inventur_id } = row as Readonly<
    Record<string, unknown>
  >;
  // defects name their assessment too, but have an id of their own
  return Number(inventur_id ?? quickcheck_id ?? appmn_id ?? tx_id ?? auditid ?? aid ?? id ?? zb_id);
}

/** By hand: Node's own reader fails where a test has put a browser's `File` in place of its own. */
function fileOf({ body, contentType }: Pick<Work, 'body' | 'contentType'>): ReceivedFile {
  const boundary = /boundary="?([^";]+)/.exec(contentType)?.[1];
  const start = body.indexOf('\r\n\r\n') + 4;
  const name = /name="file"; filename="([^"]*)"/.exec(body.toString('utf8', 0, start))?.[1];
  if (name === undefined) throw new BadRequest('the form holds no file');
  const content = new Uint8Array(body.subarray(start, body.lastIndexOf(`\r\n--${boundary}--`)));
  return { name: name.replaceAll('%22', '"'), content };
}

function send(response: ServerResponse, { status, body }: Reply, fault?: FaultKind): void {
  const raw = body instanceof RawReply;
  const content = Buffer.from((raw ? body.content : JSON.stringify(body)) as string);
  response.writeHead(status, {
    'Content-Type': raw ? body.type : 'application/json; charset=utf-8',
    'Content-Length': content.length,
    'Cache-Control': 'no-store',
  });
  if (fault === 'cutReply')
    response.write(content.subarray(0, content.length / 2), () => response.socket?.destroy());
  else if (fault === 'trickles') void trickle(response, content);
  else response.end(content);
}

async function trickle(response: ServerResponse, content: Buffer): Promise<void> {
  for (const at of content.keys()) {
    if (response.closed) return;
    response.write(content.subarray(at, at + 1));
    await wait(10);
  }
  response.end();
}

const LOGIN_PAGE = `<!doctype html><html lang="de"><title>Gäste-WLAN</title>
<h1>Willkommen im Gäste-WLAN</h1><form><button>Ich stimme den Nutzungsbedingungen zu</button></form></html>`;
