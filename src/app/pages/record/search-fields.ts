import { computed, type Signal } from '@angular/core';

import type { Choice } from '../../services/lists/search';
import type { Objekt } from '../../services/state/shared.service';
import type { SearchField } from '../../services/transfer/download/download-search';
import { moduleObjects } from '../list/search/place-fields';

/** How many days before today the search begins. Each module has texts of its own for it. */
export function daysField(texts: Pick<SearchField<unknown>, 'label' | 'unit' | 'hint'>) {
  return { name: 'days', ...texts, max: 1000 } as const satisfies SearchField<{ days: number }>;
}

/** The objects that have the module. Call it where the page is made. */
export function objectField(modul: string, objekte?: Signal<readonly Objekt[]>) {
  const having = moduleObjects(modul, objekte);
  return {
    name: 'oid',
    label: 'GENERAL.FM.objects',
    hint: 'GENERAL.FM.objects',
    none: 'GENERAL.GENERAL.all',
    items: computed(() => having().map(({ id, kurzname }) => ({ id, name: kurzname }))),
  } as const satisfies SearchField<{ oid: number }>;
}

export function userField(items: Signal<readonly Choice[]>) {
  return {
    name: 'userid',
    label: 'GENERAL.GENERAL.responsible',
    hint: 'GENERAL.GENERAL.responsibles',
    none: 'GENERAL.GENERAL.all',
    items,
  } as const satisfies SearchField<{ userid: number }>;
}
