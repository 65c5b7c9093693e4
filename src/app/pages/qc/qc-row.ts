import type { TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { home, settings } from 'ionicons/icons';

import type { EntryRow } from '../list/rows/rows';

addIcons({ home, settings });

/** What lists show of a quick check, on the device and in a search on the server. */
export interface QcInList {
  readonly bezeichnung: string | null;
  /** Name of the object. */
  readonly objekt: string;
  readonly typ: string;
  readonly special: number | string | null;
}

export function qcRow(
  { bezeichnung, objekt, typ, special }: QcInList,
  translate: TranslateService,
): Pick<EntryRow, 'title' | 'lines'> {
  const isRoom = typ === 'raum';
  return {
    title: bezeichnung ?? '',
    lines: [
      { label: 'GENERAL.FM.object', text: objekt },
      {
        label: 'CHECK.type',
        badge: Number(special) === 1 ? 'S' : '',
        icon: isRoom ? 'home' : 'settings',
        text: translate.instant(isRoom ? 'GENERAL.FM.room' : 'ANLAGEN.unit'),
      },
    ],
  };
}
