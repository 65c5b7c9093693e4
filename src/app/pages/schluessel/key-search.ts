import { computed, inject, linkedSignal, resource, type Signal, signal } from '@angular/core';

import type { Choice } from '../../services/lists/search';
import { DownloadRoad } from '../../services/transfer/download/download-road.service';
import type { SearchField } from '../../services/transfer/download/download-search';
import { kept } from '../list/rows/rows';
import { KeyCalls, type KeyFilter } from './key-calls.service';
import { type KeyRow, keyRow } from './key-row';
import { AUSGABE, type Key, RUECKGABE } from './keys';

type Field = SearchField<KeyFilter>;

const ACTION: Field = {
  name: 'istausgabe',
  label: 'SCHLUESSEL.action',
  hint: '',
  buttons: [
    { value: AUSGABE, label: 'SCHLUESSEL.giveout' },
    { value: RUECKGABE, label: 'SCHLUESSEL.return' },
  ],
};
const TYPE: Field = {
  name: 'istschluessel',
  label: 'SCHLUESSEL.type',
  hint: '',
  buttons: [
    { value: 1, label: 'SCHLUESSEL.key' },
    { value: 0, label: 'SCHLUESSEL.bundle' },
  ],
};
const NAME: Field = {
  name: 'filter_name',
  label: 'SCHLUESSEL.description',
  hint: '',
  text: true,
};

/** Which keys are looked for, and what was found. It is made with the page, and lasts as long. */
export class KeySearch {
  readonly #calls = inject(KeyCalls);
  readonly #downloads = inject(DownloadRoad);

  readonly filter = signal<KeyFilter>({
    istausgabe: 0,
    filter_objekt_id: 0,
    filter_schliessung_id: 0,
    filter_name: '',
    istschluessel: 1,
  });
  /** False while there is no object; nothing while it isn't even said what for. */
  readonly ready = computed(() => {
    const { istausgabe, filter_objekt_id } = this.filter();
    return istausgabe ? filter_objekt_id > 0 : undefined;
  });
  /** Nothing until the server has answered. A change of the filter takes them away, but no new name. */
  readonly schluessel = linkedSignal<string, readonly Key[] | undefined>({
    source: () => JSON.stringify({ ...this.filter(), filter_name: '' }),
    computation: () => undefined,
  });
  /** What is the same after another search keeps its place on the screen. */
  readonly rows = linkedSignal<KeyRow[], KeyRow[]>({
    source: () => {
      const { istausgabe } = this.filter();
      return (this.schluessel() ?? []).map((key) => keyRow(key, istausgabe));
    },
    computation: (rows, before) => kept(before?.value ?? [], rows),
  });

  readonly #schliessungen = resource({
    params: () => this.filter().filter_objekt_id || undefined,
    loader: async ({ params }) =>
      (await this.#downloads.ask(() => this.#calls.getSchliessungen(params))) ?? [],
    defaultValue: [],
  });
  /** Each is offered once it has a meaning. */
  readonly fields: Signal<readonly Field[]>;

  constructor(objekte: Signal<readonly Choice[]>) {
    const object: Field = {
      name: 'filter_objekt_id',
      label: 'GENERAL.FM.object',
      hint: 'GENERAL.FM.objects',
      none: 'GENERAL.FM.selectobject',
      items: objekte,
    };
    const closure: Field = {
      name: 'filter_schliessung_id',
      of: 'filter_objekt_id',
      label: 'SCHLUESSEL.closure',
      hint: 'SCHLUESSEL.closure',
      none: 'SCHLUESSEL.selectclosure',
      items: this.#schliessungen.value,
    };
    this.fields = computed(() => {
      if (this.ready() === undefined) return [ACTION];
      return this.ready() ? [ACTION, object, closure, NAME, TYPE] : [ACTION, object, TYPE];
    });
  }

  /** False after a failure: the earlier ones stay. `done` is what went well just before. */
  async getSchluessel(done?: string): Promise<boolean> {
    const found = await this.#downloads.ask(() => this.#calls.getSchluessel(this.filter()), done);
    if (found) this.schluessel.set(found);
    return !!found;
  }

  /** To where a scanned key belongs. */
  goTo({ kind }: Key, filter_objekt_id: number): void {
    this.filter.update((filter) => ({
      ...filter,
      filter_objekt_id,
      filter_schliessung_id: 0,
      istschluessel: kind === 'schluessel' ? 1 : 0,
    }));
  }
}
