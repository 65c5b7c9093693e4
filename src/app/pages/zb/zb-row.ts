import type { TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { business, home, settings } from 'ionicons/icons';

import { PLACES } from '../../services/elements/kinds';
import type { EntryRow } from '../list/rows/rows';

addIcons({ business, home, settings });

/** What lists show of an assessment, on the device and in a search on the server. */
export interface ZbInList {
  readonly zb_bezeichnung: string | null;
  /** Name of the object. */
  readonly objekt: string | null;
  readonly zb_typ: string | null;
}

/** What can be assessed. */
const KINDS = [
  { ...PLACES.objekte, icon: 'home' },
  { ...PLACES.gebaeude, icon: 'business' },
  { ...PLACES.raeume, icon: 'home' },
  { ...PLACES.anlagen, icon: 'settings' },
];

export function zbRow(
  { zb_bezeichnung, objekt, zb_typ }: ZbInList,
  translate: TranslateService,
): Pick<EntryRow, 'title' | 'lines'> {
  const kind = KINDS.find(({ typ }) => typ === zb_typ);
  return {
    title: zb_bezeichnung ?? '',
    lines: [
      { label: 'GENERAL.FM.object', text: objekt },
      { label: 'ZB.type', icon: kind?.icon, text: kind ? translate.instant(kind.label) : '' },
    ],
  };
}
