/*
 * Runs the search for faults with made-up answers. The settings are those of the real search, with
 * `find` and `fetch` replaced, so neither hits nor details come from a server. Hits are computed
 * from their index, which makes the same search give the same list again. Each time the card
 * reports something stored, the counter goes up by one.
 */
import { Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular';

import { DownloadCardComponent } from '../app/pages/list/search/download-card.component';
import { stoDownload } from '../app/pages/mst/sto/sto-download';
import { SharedService } from '../app/services/state/shared.service';
import { ToolsService } from '../app/services/state/tools.service';
import { DownloadSearch } from '../app/services/transfer/download/download-search';
import { GalleryFrameComponent } from './gallery-frame.component';

const OBJECTS = ['Grundschule am Park', 'Rathaus', 'Kita Sonnenweg'];
const PEOPLE = ['Jonas Albrecht', 'Hat nichts zu tun'];
const TEXTS = [
  'Tropft',
  'Macht Geräusche, vor allem morgens, wenn die Heizung aus der Nachtabsenkung kommt',
  'Licht flackert',
];
/**
 * Four priorities against three objects and texts: the combinations repeat after 12 hits. The last
 * one stands for a hit without priority.
 */
const PRIOS = ['rc', 'yc', 'gc', ''] as const;

/** The search for faults on a server that has thousands of them. */
@Component({
  selector: 'gallery-download',
  imports: [DownloadCardComponent, GalleryFrameComponent, IonButton],
  template: `
    <gallery-frame titel="Download">
      <ion-button expand="block" (click)="search.find()">Faults</ion-button>
      <p>
        Taken over: <output>{{ stored() }}</output>
      </p>
    </gallery-frame>
    @if (search.opened()) {
      <download-card
        page="MstStoPage"
        farbe="mst"
        [search]="search"
        (stored)="stored.set(stored() + 1)"
      />
    }
  `,
})
export class DownloadGallery {
  protected readonly stored = signal(0);
  /**
   * The spread comes first, or it would put the real `find` and `fetch` back.
   */
  protected readonly search = new DownloadSearch({
    ...(stoDownload() as Omit<ReturnType<typeof stoDownload>, 'find' | 'fetch' | 'info' | 'act'>),
    // 100 hits for each day: 7 days give 700, and with object 1 chosen 234 of them remain. The
    // user with id 2 finds nothing, which shows the empty list.
    find: async ({ days, userid, oid }) =>
      userid === 2
        ? []
        : Array.from({ length: days * 100 }, (_, i) => found(i)).filter(
            ({ objekt_id }) => !oid || objekt_id === oid,
          ),
    // Reports no clashes and writes nothing; the count is that of the ids in all the inner lists,
    // so [[1, 2], [3]] gives 3.
    fetch: async (ids) => ({
      clashes: async () => [],
      store: async () => ({ count: ids.flat().length, pictures: [] }),
    }),
  });

  constructor() {
    // Ids start at 1, as `found()` expects when it looks up the name with `objekt_id - 1`.
    const objekte = OBJECTS.map((kurzname, i) => ({ id: i + 1, kurzname, module: 'anl-stoerung' }));
    inject(SharedService).objekte.set(objekte as never);
    inject(ToolsService).users.set(PEOPLE.map((name, i) => ({ id: i + 1, name })) as never);
  }
}

function found(i: number) {
  // Hit 5 gets 5 % 3 + 1 = 3, "Kita Sonnenweg".
  const objekt_id = (i % OBJECTS.length) + 1;
  // Hits 0, 100, 200 and so on get 0 as `list`, the others 1.
  return {
    id: i,
    online_id: i,
    title: `${4000 + i} - ${TEXTS[i % TEXTS.length]}`,
    lines: [
      { label: 'GENERAL.FM.object', text: OBJECTS[objekt_id - 1] },
      { label: 'STO.deadline', text: '24.12.2026 08:00' },
    ],
    prio: PRIOS[i % PRIOS.length],
    list: i % 100 ? 1 : 0,
    selected: false,
    objekt_id,
  };
}
