import { Component, inject, signal } from '@angular/core';
import {
  IonButton,
  IonCheckbox,
  IonContent,
  IonFooter,
  IonHeader,
  IonItem,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { md5 } from 'js-md5';

import { VirtualForDirective } from '../app/components/helpers/virtual-list/virtual-for.directive';
import { VirtualListComponent } from '../app/components/helpers/virtual-list/virtual-list.component';
import { LIST_PARTS } from '../app/pages/classes/list-parts';
import { ListenClass } from '../app/pages/classes/listen-class';
import { select } from '../app/pages/classes/selection';
import { Store } from '../app/platform/store';
import { DbService } from '../app/services/db/db.service';
import { qb } from '../app/services/db/statements';
import { Pictures } from '../app/services/pictures/pictures.service';
import { ServerConnection } from '../app/services/server/connection';

interface Room {
  id: number;
  name: string;
  selected: boolean;
}

/** A module's list page in small. */
@Component({
  selector: 'gallery-listen',
  imports: [
    IonButton,
    IonCheckbox,
    IonContent,
    IonFooter,
    IonHeader,
    IonItem,
    IonTitle,
    IonToolbar,
    LIST_PARTS,
    VirtualForDirective,
    VirtualListComponent,
  ],
  template: `
    <ion-header>
      <ion-toolbar color="bs">
        <home-button slot="start" />
        <ion-title>{{ chosen() }} / {{ elemente().length }}</ion-title>
        <picture-badge
          slot="end"
          [typ]="['raeume']"
          [(bildertasks)]="bildertasks"
          (sent)="sent.set('All sent')"
        />
      </ion-toolbar>
    </ion-header>
    <ion-content [scrollY]="false">
      <div class="page">
        <select-all [(rows)]="elemente" [(checked)]="checkalleforupload" />
        <virtual-list>
          <ion-item *virtualFor="let room of elemente()">
            <ion-checkbox
              justify="start"
              labelPlacement="end"
              [checked]="room.selected"
              (ionChange)="select(elemente, $event.detail.checked, [room])"
            >
              {{ room.name }}
            </ion-checkbox>
          </ion-item>
        </virtual-list>
      </div>
    </ion-content>
    <ion-footer>
      <ion-toolbar>
        <ion-button slot="start" (click)="photograph()">Six photos</ion-button>
        <output>{{ sent() }}</output>
        <module-switch slot="end" page="RListePage" />
      </ion-toolbar>
    </ion-footer>
  `,
  styles: `
    .page {
      display: flex;
      flex-direction: column;
      height: 100%;
    }
    virtual-list {
      flex: 1;
    }
  `,
})
export class ListGallery extends ListenClass {
  private readonly connection = inject(ServerConnection);
  private readonly db = inject(DbService);
  private readonly pictures = inject(Pictures);
  private readonly store = inject(Store);

  protected readonly select = select;
  protected readonly elemente = signal<readonly Room[]>(
    Array.from({ length: 500 }, (_, id) => ({ id, name: `Raum ${id}`, selected: false })),
  );
  protected readonly sent = signal('');

  constructor() {
    super();
    this.loadObservables();
  }

  protected chosen(): number {
    return this.elemente().filter(({ selected }) => selected).length;
  }

  /** Photos that an upload of their rooms left behind, and a signed-in user. */
  protected async photograph(): Promise<void> {
    await this.db.createMissing();
    const owner = { pfad: 'raeume', id: 64, onlineid: 64, objekt_id: 3, itemid: 0 } as const;
    for (let i = 0; i < 6; i++)
      await this.pictures.add(owner, new Blob([new Uint8Array(300_000)]), `${i}.jpg`);
    await this.db.query(qb.updateTable('bilder_protokoll').set({ tosend: 1 }));
    this.sharedService.hochgeladenWurdeAbgebbrochen.next(true);

    const url = 'http://localhost:4200';
    const { token } = await this.connection.signIn(url, 'krause', md5('werkstatt'));
    await this.store.set('serverurl', url);
    await this.store.set('token', token);
    this.sent.set('Signed in');
  }
}
