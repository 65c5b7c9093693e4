import { ACCOUNTS } from '../../server/accounts';
import { answerCall, type Context } from '../../server/answer';
import { FaultSwitch } from '../../server/faults';
import { portfolio } from '../../server/portfolio/portfolio';
import { Store } from '../../server/store';

export const SERVER = 'http://server.test';

interface Answer {
  readonly status: number;
  readonly content: Buffer;
}

/** The trial server without a socket between: so that all happens in the same order each time. */
export class Network {
  readonly store = new Store(':memory:', portfolio(40));
  faults = new FaultSwitch();
  /** Photos whose answer the device never got: they go up once more. */
  readonly unclearPhotos = new Set<string>();
  /** The device is in a cellar. */
  down = false;
  /** What the user does while his next upload is on its way. */
  meanwhile?: () => Promise<unknown>;

  readonly #log: (line: string) => void;

  constructor(log: (line: string) => void) {
    this.#log = log;
  }

  rows<T = Record<string, unknown>>(sql: string, ...values: unknown[]): T[] {
    return this.store.all<T>(sql, ...values).map((row) => ({ ...row }));
  }

  /** A call of the device. Completes with nothing when no answer comes. */
  async ask(address: string, body?: Buffer, type?: string): Promise<Answer | undefined> {
    if (this.meanwhile && address.includes('func=upload')) {
      const work = this.meanwhile();
      this.meanwhile = undefined;
      await work;
    }
    return this.down ? undefined : this.#answer(this.faults, address, body, type);
  }

  /** Nothing goes wrong meanwhile. */
  async calmly(work: () => Promise<unknown>): Promise<void> {
    const { down, faults } = this;
    Object.assign(this, { down: false, faults: new FaultSwitch() });
    await work();
    Object.assign(this, { down, faults });
  }

  /** Others sign in on devices of their own, where nothing goes wrong. */
  async signIn(user: string, digest: string) {
    const frame = `${SERVER}/login/index.php?K=PyyLvkltshmqjf826&user=${user}`;
    const call = async (params: string, body?: object) => {
      const sent = body && Buffer.from(JSON.stringify(body));
      const answer = await this.#answer(new FaultSwitch(), `${frame}&${params}`, sent);
      return JSON.parse(answer!.content.toString());
    };
    const { token } = await call(`action=anmeldung&token=${digest}`);
    return (func: string, body: object, typ = '') =>
      call(`action=call&func=${func}&token=${token}&typ=${typ}`, body);
  }

  async #answer(faults: FaultSwitch, address: string, body?: Buffer, type = 'text/plain') {
    const context: Context = {
      store: this.store,
      accounts: ACCOUNTS,
      faults,
      calls: [],
      // without the time of the day and how long it took
      log: (line) =>
        line.includes('testConnection') || this.#log(line.slice(10).replace(/ +\d+ ms/, '')),
    };
    let [status, cut, ended] = [0, false, false];
    const parts: Buffer[] = [];
    const socket = { destroy: () => (cut = true) };
    const request = {
      headers: { 'content-type': type, 'content-length': `${body?.length ?? 0}` },
      socket,
      async *[Symbol.asyncIterator]() {
        if (body) yield body;
      },
    };
    const response = {
      socket,
      writeHead: (code: number) => (status = code),
      write: (_part: Buffer, sent: () => void) => sent(),
      end: (content: Buffer) => (ended = parts.push(content) > 0),
    };
    const { searchParams } = new URL(address);
    await answerCall(context, request as never, response as never, searchParams);
    return ended && !cut ? { status, content: Buffer.concat(parts) } : undefined;
  }
}

export type Line = Awaited<ReturnType<Network['signIn']>>;
