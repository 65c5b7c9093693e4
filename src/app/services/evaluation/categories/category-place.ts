import { computed, type Signal } from '@angular/core';

import { contents, isSame, pathTo } from '../tree/nodes';
import type { CategoryNode } from './category-list';

type Level = 1 | 2 | 3;

/** Where the user is among the categories of a check: at one of each level. */
export function placeAmong(
  nodes: Signal<readonly CategoryNode[]>,
  shown: () => CategoryNode | undefined,
) {
  const path = computed(() => {
    const node = shown();
    return node ? pathTo(nodes(), node) : [];
  });
  const below = (level: number): readonly CategoryNode[] => {
    const above = path().at(level);
    return above ? contents(nodes())(above) : [];
  };
  /** The categories beside each of them. */
  const lists = {
    1: computed(() => nodes().filter(({ level }) => level === 1)),
    2: computed(() => below(0)),
    3: computed(() => below(1)),
  };
  return {
    lists,
    /** The one that is shown, in its present colour; nothing where all have been taken away. */
    aktuell: computed(() => path().at(2)),
    /** The place of that of a level in its list. */
    index(level: Level): number {
      const at = path().at(level - 1);
      return Math.max(
        0,
        lists[level]().findIndex((each) => isSame(each, at)),
      );
    },
  };
}
