import { type CountedItem, missingFirst } from '../../services/inventories/run';
import type { EntryRow } from '../list/rows/rows';

export interface CountedRow extends EntryRow {
  readonly item: CountedItem;
}

/**
 * The rows of a count; an item that is the same keeps its own. What the reader finds goes to the end. What
 * is marked by hand stays under the finger.
 */
export class CountedRows {
  readonly #byTag: boolean;
  readonly #rows = new WeakMap<CountedItem, CountedRow>();

  constructor(byTag: boolean) {
    this.#byTag = byTag;
  }

  all(items: readonly CountedItem[]): CountedRow[] {
    return (this.#byTag ? missingFirst(items) : items).map((item) => this.#rowOf(item));
  }

  #rowOf(item: CountedItem): CountedRow {
    let row = this.#rows.get(item);
    if (!row) this.#rows.set(item, (row = this.#newRow(item)));
    return row;
  }

  #newRow(item: CountedItem): CountedRow {
    const { id, online_id, bezeichnung, barcode, rfid } = item;
    return {
      item,
      id,
      online_id,
      title: bezeichnung || barcode || rfid || '–',
      // without a tag the reader can't find it
      lines: [{ text: bezeichnung && (rfid || !this.#byTag) ? barcode : '' }],
      // a tap in passing must open nothing while tags are read
      closed: this.#byTag,
      act: { icon: 'create-outline', label: 'EQUIPMENT.edit' },
      selected: false,
    };
  }
}
