import type { LockKind, Locks } from '../../server/locks';

/** A record that somebody wants on this device, by its server id. */
export interface Wanted {
  readonly id: number;
  /** By which users know it. */
  readonly title: string;
  /** The ids of what is locked for it, where that isn't the record itself. */
  readonly parts?: readonly number[];
}

/**
 * Keeps records from others, and completes with those that nobody else has. To be called before they are
 * fetched: what was sent before its lock may be old. `lock` makes the server's own call for it.
 */
export type Take = <T extends Wanted>(
  kind: LockKind,
  wanted: readonly T[],
  lock?: (free: readonly T[]) => Promise<unknown>,
) => Promise<readonly T[]>;

/** The locks of one download. */
export class Taking {
  readonly #locks: Locks;
  readonly #locked: (readonly [LockKind, readonly number[]])[] = [];
  readonly #held = new Map<LockKind, string[]>();

  constructor(locks: Locks) {
    this.#locks = locks;
  }

  readonly take: Take = async (kind, wanted, lock) => {
    const others = await this.#locks.heldByOthers(kind, wanted.flatMap(partsOf));
    const isFree = (each: Wanted) => !partsOf(each).some((id) => others.has(id));
    const held = wanted.filter((each) => !isFree(each)).map(({ title }) => title);
    this.#held.set(kind, [...(this.#held.get(kind) ?? []), ...held]);
    const free = wanted.filter(isFree);
    const ids = free.flatMap(partsOf);
    if (ids.length) {
      this.#locked.push([kind, ids]);
      await this.#locks.lock(kind, ids, lock && (() => lock(free)));
    }
    return free;
  };

  /** The names of what somebody else has: first of all that was chosen, then of what came with it. */
  held(): readonly (readonly string[])[] {
    return [...this.#held.values()];
  }

  /** All that came is stored: what was locked for nothing is free again. */
  end(): void {
    for (const [kind, ids] of this.#locked) this.#locks.stored(kind, ids);
    void this.#locks.endLeft();
  }
}

const partsOf = ({ id, parts = [id] }: Wanted) => parts;
