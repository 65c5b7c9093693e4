/** Completes when all that has changed so far is on the screen: work that can wait starts then. */
export function drawn(): Promise<void> {
  return new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
}
