import type { Page } from 'playwright-core';

declare global {
  interface Window {
    painted: Promise<number>;
  }
}

/** What a measured time can begin with; a choice counts from when its dialog has gone. */
const STARTS = ['click', 'keydown'];
export const CHOSEN = ['ionModalDidDismiss'];

/** The milliseconds from the tap or key until `wanted` is there, after a change inside `within`. */
export async function painted(
  page: Page,
  act: () => Promise<void>,
  wanted: string,
  within = 'body',
  starts = STARTS,
): Promise<number> {
  await page.evaluate(
    ([wanted, within, starts]) => {
      window.painted = new Promise((resolve, reject) => {
        setTimeout(() => reject(new Error(`${wanted} doesn't come`)), 60_000);
        let start = 0;
        for (const event of starts)
          addEventListener(event, ({ timeStamp }) => (start ||= timeStamp), {
            capture: true,
            once: true,
          });
        // what is there from the start has changed with its content; all else may be one class away
        const attributes = !document.querySelector(wanted);
        new MutationObserver((_changes, observer) => {
          if (!document.querySelector(wanted)) return;
          observer.disconnect();
          const { port1, port2 } = new MessageChannel();
          port1.onmessage = () => resolve(performance.now() - start);
          // The task after a frame's last callback comes after its painting.
          requestAnimationFrame(() => port2.postMessage(0));
        }).observe(document.querySelector(within)!, { childList: true, subtree: true, attributes });
      });
    },
    [wanted, within, starts] as const,
  );
  await act();
  return page.evaluate(() => window.painted);
}
