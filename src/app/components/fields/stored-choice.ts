import { computed, linkedSignal, type Signal } from '@angular/core';

import type { Id } from '../../services/lists/search';

/**
 * What is on offer, and what a record has stored although it no longer is, made by `gone`: that stays a
 * choice while another one is chosen.
 */
export function withStored<Item extends { id: Id }>(
  items: () => readonly Item[],
  value: () => Id | null,
  gone: (id: Id) => Item | undefined,
): Signal<readonly Item[]> {
  const offers = (wanted: Id) => items().some(({ id }) => id === wanted);
  const stored = linkedSignal<Item | undefined, Item | undefined>({
    source: () => {
      const id = value();
      return id && !offers(id) ? gone(id) : undefined;
    },
    computation: (left, previous) => left ?? previous?.value,
  });
  return computed(() => {
    const left = stored();
    return left && !offers(left.id) ? [...items(), left] : items();
  });
}
