import { computed, inject, linkedSignal, type Signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { Id } from '../../services/lists/search';

/**
 * What is on offer, and what a record has stored although it no longer is: that stays a choice while another
 * one is chosen. `gone` makes it, of its id and of the text that stands for an unknown name.
 */
export function withStored<Item extends { id: Id }>(
  items: () => readonly Item[],
  value: () => Id | null,
  gone: (id: Id, unknown: string) => Item | undefined,
): Signal<readonly Item[]> {
  const translate = inject(TranslateService);
  const offers = (wanted: Id) => items().some(({ id }) => id === wanted);
  const stored = linkedSignal<Item | undefined, Item | undefined>({
    source: () => {
      const id = value();
      if (!id || offers(id)) return undefined;
      return gone(id, translate.instant('GENERAL.GENERAL.notlisted'));
    },
    computation: (left, previous) => left ?? previous?.value,
  });
  return computed(() => {
    const left = stored();
    return left && !offers(left.id) ? [...items(), left] : items();
  });
}
