/** Chance that falls the same way on every run. */
export class Dice {
  #state: number;

  constructor(seed: number) {
    this.#state = seed;
  }

  /** At least 0, below 1. */
  roll(): number {
    this.#state = (this.#state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(this.#state ^ (this.#state >>> 15), 1 | this.#state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  }

  /** A whole number, both ends included. */
  between(from: number, to: number): number {
    return from + Math.floor(this.roll() * (to - from + 1));
  }

  pick<T>(list: readonly T[]): T {
    return list[this.between(0, list.length - 1)]!;
  }

  /** So many different entries, or all where there are fewer. */
  some<T>(list: readonly T[], count: number): T[] {
    const rest = [...list];
    while (rest.length > count) rest.splice(this.between(0, rest.length - 1), 1);
    return rest;
  }

  date(fromYear: number, toYear: number): string {
    const part = (to: number) => String(this.between(1, to)).padStart(2, '0');
    return `${this.between(fromYear, toYear)}-${part(12)}-${part(28)}`;
  }
}
