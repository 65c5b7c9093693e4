import { Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular';

import { OpenList } from '../app/pages/mst/open-list.service';
import { DbService } from '../app/services/db/db.service';
import { qb } from '../app/services/db/statements';
import { onViewEntered } from '../app/services/screen/view-entered';
import { insert } from '../testing/rows';
import { GalleryFrameComponent } from './gallery-frame.component';

const CHECK = 1_000_000;
const ROOM = { objekt_id: 1, raum_id: 7 };

/** What evaluations do: they open the measures of a room, and count them anew afterwards. */
@Component({
  selector: 'gallery-measure-list',
  imports: [GalleryFrameComponent, IonButton],
  template: `
    <gallery-frame titel="Measures of a room">
      <ion-button expand="block" fill="outline" (click)="fill()">A check with measures</ion-button>
      <ion-button expand="block" (click)="open()">Measures ({{ measures().length }})</ion-button>
      <output>{{ measures().join() }}</output>
    </gallery-frame>
  `,
})
export class MeasureListGallery {
  private readonly db = inject(DbService);
  private readonly openList = inject(OpenList);

  protected readonly measures = signal<readonly string[]>([]);

  constructor() {
    onViewEntered(() => this.load());
  }

  protected async fill(): Promise<void> {
    await insert(this.db, 'vrk_raumbuch', { id: 7, objekt_id: 1, bezeichnung: 'Archiv' });
    await insert(this.db, 'vrk_raumbuch_quickcheck', { id: CHECK, bezeichnung: 'Rundgang' });
    await insert(this.db, 'vrk_audits', { id: CHECK, name: 'Jahresprüfung' });
    const measure = { ...ROOM, aid: CHECK, stufe: 3, ultimatum: '2027-03-01' };
    await insert(
      this.db,
      'vrk_massnahmen',
      { ...measure, mn_art: 'QuickCheck', beschreibung: 'Regal sichern' },
      { ...measure, mn_art: 'Reinigung', beschreibung: 'Boden wischen', bewertung_id: CHECK },
    );
    await this.load();
  }

  protected open(): Promise<boolean> {
    return this.openList.measures({
      mid: 0,
      catid: 3,
      selectedObjekt_id: ROOM.objekt_id,
      reftyp: 'QuickCheck',
      refid: CHECK,
      komp: CHECK,
      questid: 0,
      selectedItem: ROOM.raum_id,
      typ: 'Raum',
    });
  }

  private async load(): Promise<void> {
    await this.db.createMissing();
    const measures = qb
      .selectFrom('vrk_massnahmen')
      .select('beschreibung')
      .where('mn_art', '=', 'QuickCheck');
    const { rows } = await this.db.query(measures);
    this.measures.set(rows.map(({ beschreibung }) => beschreibung ?? ''));
  }
}
