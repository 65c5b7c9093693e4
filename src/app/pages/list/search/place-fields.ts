import { computed, inject, resource, type Signal } from '@angular/core';
import type { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../../services/db/db.service';
import { getGebaeude } from '../../../services/places/groups';
import { type Objekt, SharedService } from '../../../services/state/shared.service';
import type { SearchField } from '../../../services/transfer/download/download-search';
import { NO_OBJECT } from '../../../services/transfer/download/stock-rows';

interface InPlace {
  readonly objekt_id: number;
  readonly gebaeude_id: number;
}

/** The objects that have the module. Call it where the page is made. */
export function moduleObjects(
  modul: string,
  objekte: Signal<readonly Objekt[]> = inject(SharedService).objekte,
): Signal<readonly Objekt[]> {
  return computed(() => objekte().filter(({ module }) => module?.includes(modul)));
}

/** Stands among the objects for what belongs to none of them. */
export function noObject(translate: TranslateService): Pick<Objekt, 'id' | 'kurzname'> {
  return { id: NO_OBJECT, kurzname: translate.instant('GENERAL.GENERAL.unassigned') };
}

/**
 * The fields for object and building of a filter. `none` is the key of what no object means. Call it
 * where the page is made.
 */
export function placeFields(
  filter: Signal<InPlace>,
  objekte: Signal<readonly Pick<Objekt, 'id' | 'kurzname'>[]>,
  none: string,
): SearchField<InPlace>[] {
  const db = inject(DbService);
  const gebaeude = resource({
    params: () => Math.max(0, filter().objekt_id) || undefined,
    loader: ({ params }) => getGebaeude(db, params),
    defaultValue: [],
  });
  return [
    {
      name: 'objekt_id',
      label: 'GENERAL.FM.object',
      hint: 'GENERAL.FM.objects',
      none,
      items: computed(() => objekte().map(({ id, kurzname }) => ({ id, name: kurzname }))),
    },
    {
      name: 'gebaeude_id',
      of: 'objekt_id',
      label: 'GENERAL.FM.building',
      hint: 'GENERAL.FM.buildings',
      none: 'GENERAL.GENERAL.all',
      items: computed(() =>
        gebaeude.value().map(({ id, bezeichnung }) => ({ id, name: bezeichnung })),
      ),
    },
  ];
}
