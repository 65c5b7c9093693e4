/**
 * What the stores tell one upload from the next by: 1.2.3 gives 10203. Nothing for a version that has no
 * place in it, as a part over 99 or a pre-release.
 */
export function buildNumber(version: string): number | undefined {
  const parts = /^(\d\d?)\.(\d\d?)\.(\d\d?)$/.exec(version)?.slice(1) ?? [];
  // the stores take no 0
  return Number(parts.map((part) => part.padStart(2, '0')).join('')) || undefined;
}
