/** What is longer is no tag. */
const LONGEST = 25;

/** The tags in one event of the reader; a 1 only says that it is there. */
export function tagsIn(event: unknown): string[] {
  if (typeof event !== 'string' || Number(event) === 1) return [];
  const tags = event.toUpperCase().split(',');
  return tags.filter((tag) => tag && tag.length <= LONGEST);
}
