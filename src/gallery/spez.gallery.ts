import { Component, inject, signal, viewChild } from '@angular/core';
import { IonButton, IonToggle } from '@ionic/angular';

import { FIELDS, fieldsOf } from '../../server/portfolio/fields';
import { SpezifikationenComponent } from '../app/components/spezifikationen/spezifikationen.component';
import { DbService } from '../app/services/db/db.service';
import { insertMany, qb } from '../app/services/db/statements';
import { ToolsService } from '../app/services/state/tools.service';
import { GalleryFrameComponent } from './gallery-frame.component';

const ALL = fieldsOf('anlage').map(({ id }) => id);
const OTHERS = [
  { id: 901, name: 'Kurzzeichen', typ: 'text', gruppe: '' },
  { id: 902, name: 'Farbe des Gehäuses', typ: 'farbe', gruppe: '' },
].map((field) => ({ ...field, speztyp: 'anlage' }));

/** The form of an installation, as its page embeds the fields. */
@Component({
  selector: 'gallery-spez',
  imports: [GalleryFrameComponent, IonButton, IonToggle, SpezifikationenComponent],
  template: `
    <gallery-frame titel="User-defined fields">
      <ion-button (click)="category.set(all)">All kinds</ion-button>
      <ion-button (click)="category.set(few)">Few</ion-button>
      <ion-button (click)="category.set('')">None</ion-button>
      <p><ion-toggle (ionChange)="preview.set($event.detail.checked)">Preview</ion-toggle></p>
      <p><ion-toggle (ionChange)="tools.isIOS.set($event.detail.checked)">iOS</ion-toggle></p>
      @if (ready()) {
        <spez-liste
          typ="anlagen"
          [targetid]="id()"
          [spezliste]="category()"
          [istdisable]="preview()"
        />
      }
      <ion-button expand="block" (click)="save()">Save</ion-button>
      <ion-button expand="block" fill="outline" (click)="id.set(0)">New</ion-button>
      <p>
        Installation <output>{{ id() }}</output>
      </p>
    </gallery-frame>
  `,
})
export class SpezGallery {
  private readonly db = inject(DbService);
  private readonly fields = viewChild.required(SpezifikationenComponent);
  protected readonly tools = inject(ToolsService);

  protected readonly all = [901, 902, ...ALL].join();
  protected readonly few = [901, ...ALL.slice(0, 3)].join();
  protected readonly category = signal(this.all);
  protected readonly id = signal(0);
  protected readonly ready = signal(false);
  protected readonly preview = signal(false);
  private lastId = 1_000_000;

  constructor() {
    this.tools.users.set([
      { id: 3, name: 'Krause, Petra' },
      { id: 4, name: 'Yılmaz, Deniz' },
    ]);
    void this.start();
  }

  protected async save(): Promise<void> {
    const id = this.id() || this.lastId++;
    await this.fields().saveSpez(id);
    this.id.set(id);
  }

  private async start(): Promise<void> {
    await this.db.createMissing();
    await this.db.querybatch([
      qb.deleteFrom('vrk_spezifikationen'),
      qb.deleteFrom('vrk_spezifikation_value_anlagen'),
      insertMany('vrk_spezifikationen', [...FIELDS, ...OTHERS]),
    ]);
    this.ready.set(true);
  }
}
