/** Work that begins at a certain time, and may be bound to a place. */
export interface Planned {
  /** The digits of the wall clock, as `getlocalDate` gives them; empty when it can begin at once. */
  readonly start: string;
  /** The location whose beacon must be in range; 0 if none. */
  readonly beacon: number;
}

/** Has it begun, and is the user where it takes place? */
export function isDue(
  { start, beacon }: Planned,
  now: string,
  inRange: readonly number[],
): boolean {
  return start <= now && (!beacon || inRange.includes(beacon));
}
