import type { WritableSignal } from '@angular/core';

/** A row of a list with a check box. */
export interface Selectable {
  selected: boolean;
  /** It has no check box after all. */
  readonly fixed?: boolean;
}

/** Ticks or unticks these rows of the list, or all that can be, and has the list drawn anew. */
export function select<Row extends Selectable>(
  list: WritableSignal<readonly Row[]>,
  selected: boolean,
  rows: readonly Row[] = list(),
): void {
  for (const row of rows) row.selected = selected && !row.fixed;
  list.update((all) => [...all]);
}
