type Value = unknown;

/**
 * Text for searching and sorting, without regard to case; a field without text counts as empty. Names that were
 * imported hold two blanks, fixed ones or umlauts in two parts, which nobody sees.
 */
export function folded(value: Value): string {
  const text = String(value ?? '').toLowerCase();
  return text.normalize('NFC').replace(/\s{2,}|[^\S ]/g, ' ');
}

/** A text and the number it spells are the same, as are true and 1. */
function alike(a: Value, b: Value): boolean {
  return typeof a === typeof b ? a === b : Number(a) === Number(b);
}

/**
 * Sorts the list itself, by the text of the field: 10 stands before 9. Items without a value come
 * first when ascending, last when descending.
 */
export function sortItems<T>(list: T[], field: keyof T, ascending: boolean): T[] {
  const keyed = list.map((item) => ({
    item,
    value: item[field] ?? null,
    key: folded(item[field]),
  }));
  const direction = ascending ? 1 : -1;
  keyed.sort((a, b) => {
    if (a.value === null || b.value === null)
      return direction * (Number(a.value !== null) - Number(b.value !== null));
    if (a.key === b.key || alike(a.value, b.value)) return 0;
    return a.key < b.key ? -direction : direction;
  });
  keyed.forEach(({ item }, i) => (list[i] = item));
  return list;
}

/** Each item stands under every key that it has. */
export function grouped<T, Key extends string>(
  all: Iterable<T>,
  keysOf: (each: T) => Iterable<Key>,
): Map<Key, T[]> {
  const groups = new Map<Key, T[]>();
  for (const each of all)
    for (const key of keysOf(each)) {
      const group = groups.get(key);
      if (group) group.push(each);
      else groups.set(key, [each]);
    }
  return groups;
}
