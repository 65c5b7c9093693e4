import type { Call } from './http';

/** How often (ms) the server is asked for a file beside a long call. */
const INTERVAL = 20_000;

interface LineWatch {
  /** Something has come or gone. */
  moved(): void;
  end(): void;
}

/**
 * Tells when the line is dead: nothing has moved for a minute, and twice the server gave no answer of any
 * kind. It can take minutes for a call, and all others wait until then where they are of the same session, or
 * where colleagues have its last free workers: so it is asked for a file, without the login and without cookies.
 */
export function watchLine(address: string, dead: () => void): LineWatch {
  const file = `${address.split('/', 3).join('/')}/favicon.ico`;
  const over = new AbortController();
  let heard = true;
  let silences = 0;
  let last = Date.now();
  const timer = setInterval(() => {
    // a device that was asleep could hear nothing
    const slept = Date.now() - last > 2 * INTERVAL;
    last = Date.now();
    silences = heard || slept ? 0 : silences + 1;
    if (silences === 2) return dead();
    heard = false;
    const bare = { method: 'HEAD', cache: 'no-store', signal: over.signal } as const;
    // some servers' answers only the one way gets, others' only the other
    for (const way of [{ mode: 'no-cors' }, { mode: 'cors', redirect: 'manual' }] as const)
      void ask(file, { ...bare, ...way, credentials: 'omit' }).then((answer) => {
        heard ||= answer === 'answered';
      });
  }, INTERVAL);
  return {
    moved: () => (heard = true),
    end: () => {
      clearInterval(timer);
      over.abort();
    },
  };
}

/**
 * A dead line and a server that doesn't allow the app's origin look the same to a page. But such a
 * server answers a request whose answer nobody can read, while the same one with an answer fails. Both
 * take a second at most.
 */
export async function isShutOut(address: string, call: Call): Promise<boolean> {
  if (!navigator.onLine || address.startsWith(`${location.origin}/`)) return false;
  const credentials = call.withCredentials ? 'include' : 'omit';
  const [unread, read] = await Promise.all(
    (['no-cors', 'cors'] as const).map((mode) =>
      ask(address, { mode, headers: call.headers, credentials, signal: AbortSignal.timeout(1000) }),
    ),
  );
  return unread === 'answered' && read === 'TypeError';
}

/** Without the parameters, which hold the login token. Completes with why there was no answer. */
function ask(address: string, options: RequestInit): Promise<string> {
  return fetch(address.split('?')[0], options).then(
    () => 'answered',
    (error: Error) => error.name,
  );
}
