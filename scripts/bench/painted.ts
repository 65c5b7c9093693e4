import type { Page } from 'playwright-core';

declare global {
  interface Window {
    painted: Promise<number>;
  }
}

/** The milliseconds from the tap or key until `wanted` is there, after a change inside `within`. */
export async function painted(
  page: Page,
  act: () => Promise<void>,
  wanted: string,
  within = 'body',
): Promise<number> {
  await page.evaluate(
    ([wanted, within]) => {
      window.painted = new Promise((resolve) => {
        let start = 0;
        for (const event of ['click', 'keydown'])
          addEventListener(event, ({ timeStamp }) => (start ||= timeStamp), {
            capture: true,
            once: true,
          });
        new MutationObserver((_changes, observer) => {
          if (!document.querySelector(wanted)) return;
          observer.disconnect();
          const { port1, port2 } = new MessageChannel();
          port1.onmessage = () => resolve(performance.now() - start);
          // The task after a frame's last callback comes after its painting.
          requestAnimationFrame(() => port2.postMessage(0));
        }).observe(document.querySelector(within)!, { childList: true, subtree: true });
      });
    },
    [wanted, within] as const,
  );
  await act();
  return page.evaluate(() => window.painted);
}
