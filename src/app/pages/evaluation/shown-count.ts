import { computed, effect, inject, type Signal, signal, untracked } from '@angular/core';

import type { MenuNode } from '../../services/evaluation/tree/nodes';
import { type Shown, Walk } from '../../services/evaluation/walk/walk';
import { log } from '../../services/log';
import { onUploadEnded } from '../../services/transfer/upload/upload-ended';

interface ShownCount<T> {
  readonly value: Signal<T>;
  /** After a record was made or changed on this page. */
  recount(): Promise<void>;
}

/**
 * Counts what belongs to what the walk shows. It counts anew when that is something else, when a
 * question is hidden or exchanged, and when an upload has ended.
 */
export function shownCount<T>(nothing: T, count: (shown: Shown) => Promise<T>): ShownCount<T> {
  const walk = inject<Walk<MenuNode>>(Walk);
  const value = signal(nothing);
  const recount = async (): Promise<void> => {
    const shown = walk.shown();
    if (!shown) return;
    try {
      const found = await count(shown);
      if (walk.shown() === shown) value.set(found);
    } catch (error) {
      log('shownCount', error);
    }
  };
  const asked = computed(() =>
    walk
      .shown()
      ?.fragen.map(({ id, disabled }) => `${id} ${!!disabled}`)
      .join(),
  );
  effect(() => {
    walk.shown();
    asked();
    untracked(() => void recount());
  });
  onUploadEnded(recount);
  return {
    value: value.asReadonly(),
    async recount() {
      await recount();
      // what is found for a question begins its category
      await walk.updateStatus().catch((error) => log('updateStatus', error));
    },
  };
}
