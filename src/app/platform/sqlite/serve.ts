// eslint-disable-next-line @typescript-eslint/no-explicit-any -- operations of any arguments
type Served = Record<string, (argument: any) => unknown>;

interface WorkerRequest {
  readonly id: number;
  readonly kind: string;
  readonly argument: unknown;
}

type Reply =
  | { readonly id: number; readonly result: unknown }
  | { readonly id: number; readonly error: Error }
  /** Another tab has the database; the answer to `open` comes when that is closed. */
  | 'elsewhere';

export const reply = (message: Reply): void => postMessage(message);

/**
 * Answers the page's messages one after another, also while an operation waits for something. What
 * fails is told as `withReason` puts it.
 */
export function serve(operations: Served, withReason = (error: Error) => error): void {
  let queue = Promise.resolve();
  addEventListener('message', ({ data: { id, kind, argument } }: MessageEvent<WorkerRequest>) => {
    queue = queue.then(async () => {
      try {
        reply({ id, result: await operations[kind](argument) });
      } catch (error) {
        reply({ id, error: withReason(error instanceof Error ? error : new Error(String(error))) });
      }
    });
  });
}

export type WorkerCall<Operations extends Served> = <K extends keyof Operations & string>(
  kind: K,
  ...argument: Parameters<Operations[K]>
) => Promise<Awaited<ReturnType<Operations[K]>>>;

/** The page's end: one call, one message, one answer. */
export function caller<Operations extends Served>(
  worker: Worker,
  elsewhere: () => void,
): WorkerCall<Operations> {
  const waiting = new Map<
    number,
    { resolve: (result: never) => void; reject: (error: Error) => void }
  >();
  let last = 0;
  worker.addEventListener('message', ({ data }: MessageEvent<Reply>) => {
    if (data === 'elsewhere') return elsewhere();
    const answer = waiting.get(data.id);
    waiting.delete(data.id);
    if ('error' in data) answer?.reject(data.error);
    else answer?.resolve(data.result as never);
  });
  worker.addEventListener('error', (event) => {
    const error = new Error(event.message || 'The database worker could not be loaded');
    for (const { reject } of waiting.values()) reject(error);
    waiting.clear();
  });
  return (kind, ...[argument]) =>
    new Promise((resolve, reject) => {
      const request: WorkerRequest = { id: ++last, kind, argument };
      waiting.set(request.id, { resolve, reject });
      worker.postMessage(request);
    });
}
