import { computed, inject, Injectable, signal } from '@angular/core';

import type { Db } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { categoryIds, readCategories } from '../checks/selection';
import { progressIn } from '../counts/counts';
import { getClass, type TrafficLight } from '../counts/traffic-light';
import { coloured, pathTo } from '../tree/nodes';
import { ElementWalk } from './element-walk';

interface Category {
  readonly id: number;
  readonly name: string;
  readonly ref: number;
  readonly level: number;
  readonly cls: TrafficLight;
}

/** Where the walk is among the categories of the element in hand: one for each of three levels. */
@Injectable()
export class CategorySteps {
  readonly #walk = inject(ElementWalk);

  readonly #all = signal<readonly Category[]>([]);
  #asked: ReadonlyMap<number, number> = new Map();
  readonly #at = signal<readonly [k1: number, k2: number, k3: number]>([0, 0, 0]);
  /** Nobody has gone on to another category since the element was chosen. */
  #begins = true;

  /** Those of the element, in the colours of its answers. */
  readonly #categories = computed(() => {
    const header = this.#walk.shown()?.header;
    const own = header ? this.#ownOf(header) : this.#all();
    const counts = this.#walk.counts();
    return coloured(own, ({ id, level }) => {
      if (level < 3) return undefined;
      const { total, disf, count } = progressIn(
        counts.filter(({ category }) => category === id),
        this.#asked,
      );
      return getClass(count, total - disf);
    });
  });

  readonly lists = {
    1: computed(() => this.#list(1, 0)),
    2: computed(() => this.#list(2, this.#at()[0])),
    3: computed(() => this.#list(3, this.#at()[1])),
  };

  /** The place of the category in the list of its level. */
  index(level: 1 | 2 | 3): number {
    const id = this.#at()[level - 1];
    return Math.max(
      0,
      this.lists[level]().findIndex((each) => each.id === id),
    );
  }

  /** Begins at the first ones, unless it is already under way. */
  async open(db: Db, ids: readonly number[], asked: ReadonlyMap<number, number>): Promise<void> {
    const { rows } = await db.query(
      qb
        .selectFrom('vrk_categories')
        .select(['id', 'name', 'ref', 'level'])
        .where('id', 'in', among(ids))
        .orderBy('pos'),
    );
    this.#asked = asked;
    this.#all.set(rows.map((row) => ({ ...row, cls: 'rc' })));
    if (!this.#at()[0]) this.#go(1, this.#all().find(({ level }) => level === 1)?.id ?? 0);
  }

  /**
   * The category of the third level whose questions the element is asked; 0 if it has none here. One that
   * was chosen begins at `first`, if it is asked about that.
   */
  katref(header: { readonly cat_last: string }, first = 0): number {
    const own = this.#ownOf(header);
    if (this.#begins) this.#begin(own, first);
    const [k1, k2, k3] = this.#at();
    const offered = own.filter(({ level, ref }) => level === 3 && ref === k2);
    const { id } = offered.find((each) => each.id === k3) ?? offered.at(0) ?? { id: 0 };
    if (id !== k3) this.#at.set([k1, k2, id]);
    return id;
  }

  /** The next element doesn't go on with the category of the last one. */
  restart(): void {
    this.#begins = true;
  }

  /** To a category of this level, and to the first ones below it. */
  changekat(level: 1 | 2 | 3, id: number): Promise<void> {
    this.#begins = false;
    this.#go(level, id);
    const node = this.#walk.shown()?.node;
    return node ? this.#walk.fragenladen(node) : Promise.resolve();
  }

  #begin(own: readonly Category[], first: number): void {
    this.#at.update(([k1, k2]) => [k1, k2, 0]);
    const category = own.find(({ level, id }) => level === 3 && id === first);
    for (const { level, id } of category ? pathTo(own, category) : []) this.#go(level, id);
  }

  #go(level: number, id: number): void {
    const [k1, k2] = this.#at();
    const first = this.#all().find((each) => each.level === 2 && each.ref === id)?.id ?? 0;
    if (level === 1) this.#at.set([id, first, 0]);
    else this.#at.set(level === 2 ? [k1, id, 0] : [k1, k2, id]);
  }

  /** Only categories of the third level can be taken off an element. */
  #ownOf({ cat_last }: { readonly cat_last: string }): readonly Category[] {
    if (!cat_last) return this.#all();
    const own = new Set(categoryIds(readCategories(cat_last), 3));
    return this.#all().filter(({ level, id }) => level < 3 || own.has(id));
  }

  #list(level: number, ref: number) {
    return this.#categories().filter(
      (each) => each.level === level && (level === 1 || each.ref === ref),
    );
  }
}
