import { type FileEntry, Files } from '../app/platform/files';
import { type Call, Http, HttpError } from '../app/platform/http';
import { entryAt, pathIn } from '../app/platform/paths';
import type { Connection } from '../app/platform/sqlite/connection';
import { openMemory } from '../app/platform/sqlite/memory';
import type { Network } from './network';

const NEVER = new Promise<never>(() => undefined);

/** The app from its start to its end, which can come at any step outwards. */
export class Life {
  /** So many steps are left to it. */
  left = Infinity;
  steps = 0;
  ended = false;

  /** Completes with whether it still lives. */
  step(): boolean {
    this.steps++;
    this.ended ||= --this.left < 0;
    return !this.ended;
  }

  /** Something outside as this app has it: after its end nothing happens there any more. */
  reach<T extends object>(outside: T): T {
    return new Proxy(outside, {
      get: (target, name) => {
        const work = Reflect.get(target, name) as unknown;
        if (typeof work !== 'function') return work;
        return (...args: unknown[]) => (this.step() ? work.apply(target, args) : NEVER);
      },
    });
  }
}

/** Who signs in on each device with the app. */
const LOGINS = {
  phone: ['krause', 'werkstatt'],
  secondPhone: ['krause', 'werkstatt'],
  colleaguesPhone: ['demo', 'demodemo'],
} as const;
export type DeviceName = keyof typeof LOGINS;
export const DEVICES = Object.keys(LOGINS) as DeviceName[];

/** What outlives the app on a device. */
export class Device {
  readonly files = new DeviceFiles();
  readonly database: Connection;
  readonly name: DeviceName;
  entries: ReadonlyMap<string, string> = new Map();

  private constructor(name: DeviceName, database: Connection) {
    this.name = name;
    this.database = database;
  }

  static async make(name: DeviceName): Promise<Device> {
    return new Device(name, await openMemory());
  }

  get login(): readonly [user: string, password: string] {
    return LOGINS[this.name];
  }

  get userId(): number {
    return Number(this.entries.get('userid'));
  }

  /** Reads without the app. */
  async rows<T>(sql: string, ...parameters: unknown[]): Promise<T[]> {
    return (await this.database.query({ sql, parameters })).rows as T[];
  }

  get full(): boolean {
    return this.files.full;
  }

  /** SQLite itself says when there is no space left. */
  async fill(full: boolean): Promise<void> {
    const [{ page_count }] = await this.rows<{ page_count: number }>('PRAGMA page_count');
    await this.rows(`PRAGMA max_page_count = ${full ? page_count + 1 : 1_000_000}`);
    this.files.full = full;
  }

  /** What wasn't committed when the app ended is gone. */
  async recover(): Promise<void> {
    await this.database.rollback().catch(() => undefined);
  }

  /** Plugins never let go of an app that has listened to them, which would keep its database. */
  release(): void {
    for (const name of Object.keys(this.database)) Reflect.deleteProperty(this.database, name);
  }
}

const ROOT = 'file:///data/';

/** Folders have no content. */
class DeviceFiles implements Files {
  full = false;
  readonly #all = new Map<string, Uint8Array<ArrayBuffer> | undefined>([['', undefined]]);

  async dataFolder(): Promise<string> {
    return ROOT;
  }

  async entry(path: string): Promise<FileEntry> {
    return entryAt(ROOT, path, this.#all.get(this.#known(path)) !== undefined);
  }

  async createFolder(path: string): Promise<FileEntry> {
    if (!this.#all.has(pathIn(ROOT, path))) this.#put(path, undefined);
    return this.entry(path);
  }

  async list(path: string): Promise<FileEntry[]> {
    const folder = pathIn(ROOT, path);
    const names = [...this.#all.keys()].filter(
      (each) => each && each.slice(0, Math.max(0, each.lastIndexOf('/'))) === folder,
    );
    return Promise.all(names.sort().map((name) => this.entry(name)));
  }

  async read(path: string): Promise<Blob> {
    return new Blob([this.#content(path)]);
  }

  async write(path: string, content: string | Blob): Promise<void> {
    const bytes = await new Blob([content]).arrayBuffer();
    if (this.full) throw new Error('QuotaExceededError');
    this.#put(path, new Uint8Array(bytes));
  }

  async copy(from: string, to: string): Promise<void> {
    this.#put(to, this.#content(from));
  }

  async moveFolder(from: string, to: string): Promise<FileEntry> {
    const [old, now] = [this.#known(from), pathIn(ROOT, to)];
    if (this.#all.has(now)) throw new Error(`Already there: ${to}`);
    for (const [each, content] of [...this.#all])
      if (`${each}/`.startsWith(`${old}/`)) {
        this.#all.delete(each);
        this.#all.set(now + each.slice(old.length), content);
      }
    return this.entry(to);
  }

  async removeFile(path: string): Promise<void> {
    this.#content(path);
    this.#all.delete(pathIn(ROOT, path));
  }

  async removeFolder(path: string): Promise<void> {
    const folder = this.#known(path);
    for (const each of [...this.#all.keys()])
      if (`${each}/`.startsWith(`${folder}/`)) this.#all.delete(each);
  }

  async url(path: string): Promise<string> {
    return (await this.entry(path)).nativeURL;
  }

  release(): void {}

  #known(path: string): string {
    const at = pathIn(ROOT, path);
    if (!this.#all.has(at)) throw new Error(`Nothing at ${path}`);
    return at;
  }

  #content(path: string): Uint8Array<ArrayBuffer> {
    const content = this.#all.get(this.#known(path));
    if (!content) throw new Error(`No file: ${path}`);
    return content;
  }

  #put(path: string, content: Uint8Array<ArrayBuffer> | undefined): void {
    const at = pathIn(ROOT, path);
    this.#known(at.slice(0, Math.max(0, at.lastIndexOf('/'))));
    this.#all.set(at, content);
  }
}

/** Small entries are written late: those of a killed step are lost. */
export class DeviceStore {
  readonly #entries: Map<string, string>;

  constructor(entries: ReadonlyMap<string, string>) {
    this.#entries = new Map(entries);
  }

  async load(): Promise<void> {}

  get(key: string): string | null {
    return this.#entries.get(key) ?? null;
  }

  async set(key: string, value: string): Promise<void> {
    this.#entries.set(key, value);
  }

  async remove(key: string): Promise<void> {
    this.#entries.delete(key);
  }

  written(): ReadonlyMap<string, string> {
    return new Map(this.#entries);
  }
}

/** The app can end before its request leaves, and before the answer is there. */
export class DeviceHttp extends Http {
  readonly #life: Life;
  readonly #net: Network;

  constructor(life: Life, net: Network) {
    super();
    this.#life = life;
    this.#net = net;
  }

  override async json<T>(address: string, call: Call = {}): Promise<T> {
    const reply = parsed(await this.#send(address, call));
    if (reply === undefined) throw new HttpError('notJson');
    return reply as T;
  }

  override async text(address: string, call: Call = {}): Promise<string> {
    return (await this.#send(address, call)).toString();
  }

  override async blob(address: string, call: Call = {}): Promise<Blob> {
    return new Blob([new Uint8Array(await this.#send(address, call))]);
  }

  async #send(address: string, { body, signal, onSent }: Call): Promise<Buffer> {
    if (signal?.aborted) throw new HttpError('aborted');
    const sent = body instanceof FormData ? await formOf(body) : body && Buffer.from(body);
    const type = body instanceof FormData ? 'multipart/form-data; boundary=b' : undefined;
    if (!this.#life.step()) return NEVER;
    const answer = await this.#net.ask(address, sent || undefined, type);
    const lives = this.#life.step();
    if (body instanceof FormData && (!lives || answer?.status !== 200))
      this.#net.unclearPhotos.add((body.get('file') as File).name);
    if (!lives) return NEVER;
    if (signal?.aborted) throw new HttpError('aborted');
    if (!answer) throw new HttpError('offline');
    onSent?.(100);
    const { status, content } = answer;
    if (status >= 200 && status < 300) return content;
    throw new HttpError('status', status, `${Object(parsed(content)).message ?? ''}`);
  }
}

async function formOf(form: FormData): Promise<Buffer> {
  const file = form.get('file') as File;
  const head = `--b\r\nContent-Disposition: form-data; name="file"; filename="${file.name}"\r\n\r\n`;
  const content = Buffer.from(await file.arrayBuffer());
  return Buffer.concat([Buffer.from(head), content, Buffer.from('\r\n--b--\r\n')]);
}

function parsed(content: Buffer): unknown {
  try {
    return JSON.parse(content.toString()) ?? undefined;
  } catch {
    return undefined;
  }
}
