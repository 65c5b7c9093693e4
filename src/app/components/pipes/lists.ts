type Value = unknown;

/** Text for comparing without regard to case; a field without text counts as empty. */
export function folded(value: Value): string {
  return String(value ?? '').toLowerCase();
}

function contains<T>(field: keyof T, pattern: string): (item: T) => boolean {
  const wanted = folded(pattern);
  return (item) => folded(item[field]).includes(wanted);
}

/**
 * The items whose `field` is `value` and whose `likefield` contains the pattern. Values below 0
 * stand for "all"; with `showallwhennull` so do 0 and no value. The field "LIKE" only searches.
 */
export function filterItems<T>(
  list: T[],
  field: (keyof T & string) | 'LIKE' | '',
  value: Value,
  likefield: (keyof T & string) | '' = '',
  likepattern = '',
  showallwhennull = false,
): T[] {
  if (field === 'LIKE')
    return likepattern && likefield ? list.filter(contains(likefield, likepattern)) : list;
  const size = Number(value ?? 0);
  if (field === '' || size < 0 || (showallwhennull && size <= 0)) return list;
  if (!likefield) {
    const wanted = value === 'true' ? true : value === 'false' ? false : value;
    return list.filter((item) => item[field] === wanted);
  }
  const found = contains<T>(likefield, likepattern);
  return list.filter((item) => item[field] === value && found(item));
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
