let enabled = (): boolean => false;

/** Asked at every call of `log`, so that a switch in the settings acts at once. */
export function logWhile(condition: () => boolean): void {
  enabled = condition;
}

/** The app's one trace call, for developers. */
export function log(text1: unknown, text2: unknown = ''): void {
  if (enabled()) console.log(text1, text2);
}
