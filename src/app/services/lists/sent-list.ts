/*
 * Lists in the texts that a server sends. One with a gap some servers write as an object: {"0":…,"2":…}.
 */

function isList(value: unknown): value is object {
  if (typeof value !== 'object' || !value) return false;
  return Array.isArray(value) || Object.keys(value).every((place) => /^\d+$/.test(place));
}

/** What the list holds; nothing where it is none. */
export function listIn<T>(value: unknown): T[] | undefined {
  return isList(value) ? Object.values<T>(value as Record<string, T>) : undefined;
}

/** The same for a list whose places count: each entry keeps its own. */
export function placesIn<T>(value: unknown): T[] | undefined {
  return isList(value) ? Object.assign<T[], object>([], value) : undefined;
}
