import { signal } from '@angular/core';

import type { SqlValue } from '../../services/db/statements';
import { NOWHERE } from '../../services/places/place';
import type { Given } from '../../services/places/sync/new-ids.service';
import type { FormRecord, RecordKind } from '../record/record-kind';
import { changes, withLater } from '../record/saving';
import { NO_RECORD, type OpenedRecord, renumbered, rowOf, withoutZeros } from './record-data';

/** The record in a form: as it stands there, and as the database holds it. */
export class RecordState {
  readonly record = signal(NO_RECORD);
  readonly place = signal(NOWHERE);
  /** It is a copy, whose components come into its room when it is saved. */
  copied?: boolean;
  /** Of a new record, what it started with. */
  #stored: OpenedRecord = this.now();
  readonly #kind: () => RecordKind;

  constructor(kind: () => RecordKind) {
    this.#kind = kind;
  }

  now(): OpenedRecord {
    return { record: this.record(), place: this.place(), copied: this.copied };
  }

  /** What is stored of it. */
  row(): Record<string, SqlValue> {
    return rowOf(this.#kind(), this.now());
  }

  patch(values: Partial<FormRecord>): void {
    this.record.update((record) => ({ ...record, ...values }) as FormRecord);
  }

  start({ record, place, copied }: OpenedRecord): void {
    this.copied = copied;
    this.record.set(record);
    this.place.set(place);
    this.#stored = this.now();
  }

  /**
   * What was `entered` is stored. In a number field that may not be what was typed; what was typed since
   * then stays.
   */
  saved(id: number, entered: OpenedRecord): OpenedRecord {
    const kind = this.#kind();
    const record = withoutZeros(kind, { ...entered.record, ...rowOf(kind, entered), id });
    this.record.set(withLater(record, entered.record, this.record()));
    this.copied = false;
    return (this.#stored = { record, place: entered.place, copied: false });
  }

  /** A stored record got its code at once. */
  coded(barcode: string): void {
    this.patch({ barcode });
    const { record } = this.#stored;
    if (record.id) this.#stored = { ...this.#stored, record: { ...record, barcode } };
  }

  /** What was entered since then. Of a new record it is all: the next one starts from another room. */
  entered() {
    const { record, place } = this.now();
    const written = this.row();
    const entered = record.id ? changes(this.#stored.record, record) : record;
    return {
      values: Object.fromEntries(Object.entries(entered).filter(([name]) => name in written)),
      moved: !record.id || JSON.stringify(place) !== JSON.stringify(this.#stored.place),
    };
  }

  changed(): boolean {
    return !this.shows(this.#stored);
  }

  shows(opened: OpenedRecord): boolean {
    return JSON.stringify(this.row()) === JSON.stringify(rowOf(this.#kind(), opened));
  }

  /**
   * An upload has given records other ids: one that a page over that of the form has started.
   * Yields the record's id by now.
   */
  renumber(given: Given): number {
    const { record, place } = renumbered(this.#kind(), this.now(), given);
    this.record.set(record);
    this.place.set(place);
    this.#stored = renumbered(this.#kind(), this.#stored, given);
    return record.id;
  }
}
