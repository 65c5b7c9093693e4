import { Component, inject, signal } from '@angular/core';
import { IonButton, IonToggle } from '@ionic/angular';

import { CATEGORIES, categoryRows, leavesOf, ROOTS } from '../../server/portfolio/categories';
import { PLANT } from '../../server/portfolio/plant';
import { DialogService } from '../app/components/dialog/dialog.service';
import { ErstellerPage } from '../app/pages/evaluation/new-elements/ersteller.page';
import { QcAuswahlhelperPage } from '../app/pages/qc/elements/qc-auswahlhelper.page';
import { ZbAuswahlhelperPage } from '../app/pages/zb/elements/zb-auswahlhelper.page';
import { DbService } from '../app/services/db/db.service';
import { insertMany, qb } from '../app/services/db/statements';
import { row } from '../testing/rows';
import { GalleryFrameComponent } from './gallery-frame.component';

const OBJECT = 3;
const BUILDINGS = ['Hauptgebäude', 'Turnhalle', 'Mensa'];
const FLOORS = ['Untergeschoss', 'Erdgeschoss', '1. Obergeschoss'];
const KINDS = { raum: leavesOf(ROOTS.rooms), anlage: leavesOf(ROOTS.plant) };

/** What an evaluation page does when an element is missing in its tree. */
@Component({
  selector: 'gallery-places',
  imports: [GalleryFrameComponent, IonButton, IonToggle],
  template: `
    <gallery-frame titel="Rooms and installations">
      <ion-button expand="block" (click)="create('raum', 1)">New room</ion-button>
      <ion-button expand="block" (click)="create('raum', 3)">
        New room in a building without floors
      </ion-button>
      <ion-button expand="block" (click)="create('anlage', 1)">New installation</ion-button>
      <ion-button expand="block" (click)="choose('raum')">Choose a room</ion-button>
      <ion-button expand="block" (click)="choose('anlage')">Choose an installation</ion-button>
      <ion-button expand="block" (click)="chooseSeveral('raum')">Choose rooms</ion-button>
      <ion-button expand="block" (click)="chooseSeveral('anlage')">Choose installations</ion-button>
      <p><ion-toggle (ionChange)="exchange.set($event.detail.checked)">Exchange</ion-toggle></p>
      <ion-button expand="block" fill="outline" (click)="fill(20_000)">
        20,000 installations
      </ion-button>
      <p>
        Result: <output>{{ result() }}</output>
      </p>
    </gallery-frame>
  `,
})
export class PlacesGallery {
  private readonly db = inject(DbService);
  private readonly dialogs = inject(DialogService);

  protected readonly exchange = signal(false);
  protected readonly result = signal('');

  constructor() {
    void this.fill(40);
  }

  protected async create(typ: 'raum' | 'anlage', gebid: number): Promise<void> {
    const katids = CATEGORIES.map(({ id }) => id).filter((id) =>
      String(id).startsWith(String(typ === 'raum' ? ROOTS.rooms : ROOTS.plant)),
    );
    const inputs = { typ, gebid, katids, objekt_id: OBJECT, geschosse: [{ id: 11 }] };
    await this.show(this.dialogs.openDialog(ErstellerPage, inputs));
  }

  protected async choose(typ: 'raum' | 'anlage'): Promise<void> {
    const inputs = { typ, objekt_id: OBJECT, ids: [1100, 1], exchange: this.exchange() };
    await this.show(this.dialogs.openDialog(QcAuswahlhelperPage, inputs));
  }

  protected async chooseSeveral(typ: 'raum' | 'anlage'): Promise<void> {
    const inputs = { typ, objekt_id: OBJECT, aktuelle_ids: [1100, 1] };
    await this.show(this.dialogs.openDialog(ZbAuswahlhelperPage, inputs));
  }

  /** The last building has no floors. */
  protected async fill(installations: number): Promise<void> {
    await this.db.createMissing();
    const rooms = BUILDINGS.slice(0, 2).flatMap((_, b) =>
      FLOORS.flatMap((bezeichnung, f) => {
        const gebaeude = b + 1;
        const id = gebaeude * 10 + f + 1;
        return [
          { id, bezeichnung, gebaeude },
          ...KINDS.raum.map((kind, k) => ({
            id: id * 100 + k,
            geschoss: id,
            bezeichnung: `${f}.${k + 1} ${kind.name}`,
            tech_id: kind.id,
          })),
        ];
      }),
    );
    const plant = Array.from({ length: installations }, (_, i) => {
      const { id: tech_id, name } = KINDS.anlage[i % KINDS.anlage.length];
      const { names } = PLANT[name.slice(0, 3)];
      return { id: i + 1, name: `${names[i % names.length]} ${i + 1}`, tech_id, geb_id: i % 4 };
    });
    await this.db.querybatch([
      qb.deleteFrom('vrk_categories'),
      qb.deleteFrom('vrk_raumbuch_gebaeude'),
      qb.deleteFrom('vrk_raumbuch'),
      qb.deleteFrom('vrk_anlagen'),
      qb.deleteFrom('vrk_lastids'),
      insertMany('vrk_categories', categoryRows()),
      insertMany(
        'vrk_raumbuch_gebaeude',
        BUILDINGS.map((bezeichnung, i) => ({ id: i + 1, objekt_id: OBJECT, bezeichnung })),
      ),
      insertMany(
        'vrk_raumbuch',
        rooms.map((room) => row('vrk_raumbuch', { objekt_id: OBJECT, ...room })),
      ),
      insertMany(
        'vrk_anlagen',
        plant.map((each) => row('vrk_anlagen', { objekt_id: OBJECT, ...each })),
      ),
    ]);
    this.result.set(`${installations} installations`);
  }

  private async show(closed: Promise<unknown>): Promise<void> {
    this.result.set('');
    this.result.set(JSON.stringify(await closed) ?? 'nothing');
  }
}
