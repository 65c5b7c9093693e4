import { Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular';

import { DialogService } from '../app/components/dialog/dialog.service';
import { AccountDownload } from '../app/pages/home/account/download/account-download.service';
import { SignIn } from '../app/pages/home/account/sign-in/sign-in.service';
import { MstStoEditPage } from '../app/pages/mst/sto/sto-form.page';
import { SpracheingabePage } from '../app/pages/mst/sto/sto-quick.page';
import { DbService } from '../app/services/db/db.service';
import type { Row } from '../app/services/db/schema';
import { qb } from '../app/services/db/statements';
import { ConfigurationService } from '../app/services/state/configuration.service';
import { GalleryFrameComponent } from './gallery-frame.component';

/** What opens the form of a fault, and the faults that are on the device. */
@Component({
  selector: 'gallery-faults',
  imports: [GalleryFrameComponent, IonButton],
  template: `
    <gallery-frame titel="Faults">
      <ion-button expand="block" fill="outline" (click)="fill()">Download the account</ion-button>
      <ion-button expand="block" (click)="add('Anlage', 'vrk_anlagen')"
        >On an installation</ion-button
      >
      <ion-button expand="block" (click)="add('Raum', 'vrk_raumbuch', 7)">
        In a room, from an activity
      </ion-button>
      <ion-button expand="block" (click)="quick()">Quick entry</ion-button>
      <h2>{{ state() }}</h2>
      @for (fault of faults(); track fault.id) {
        <ion-button expand="block" fill="outline" (click)="edit(fault.id)">
          {{ fault.beschreibung }}
        </ion-button>
      }
      <pre>{{ rows() }}</pre>
    </gallery-frame>
  `,
})
export class FaultsGallery {
  private readonly configuration = inject(ConfigurationService);
  private readonly db = inject(DbService);
  private readonly dialogs = inject(DialogService);
  private readonly download = inject(AccountDownload);
  private readonly signIn = inject(SignIn);

  protected readonly faults = signal<readonly Row<'vrk_stoerung'>[]>([]);
  protected readonly rows = () => JSON.stringify(this.faults(), null, 1);
  protected readonly state = signal('');

  constructor() {
    void this.load();
  }

  protected async fill(): Promise<void> {
    const account = { url: 'http://localhost:4200', user: 'krause', password: 'werkstatt' };
    await this.signIn.saveUser(account, []);
    await this.download.run();
    this.state.set('The account is on the device');
  }

  protected async add(
    typ: string,
    table: 'vrk_anlagen' | 'vrk_raumbuch',
    akt_id = 0,
  ): Promise<void> {
    const { rows } = await this.db.query(
      qb.selectFrom(table).select(['id', 'objekt_id']).orderBy('id', 'desc').limit(1),
    );
    const [{ id: selectedItem, objekt_id: selectedObjekt_id }] = rows;
    const element = { typ, mstname: `${typ} ${selectedItem}`, selectedItem, selectedObjekt_id };
    await this.dialogs.openDialog(MstStoEditPage, { ...element, akt_id });
    await this.load();
  }

  protected async edit(stoid: number): Promise<void> {
    await this.dialogs.openDialog(MstStoEditPage, { stoid });
    await this.load();
  }

  protected async quick(): Promise<void> {
    const mststandardobjekt = Number(this.configuration.getConfvalue('stostandardobjekt'));
    const inputs = { typ: 'sto', farbe: 'mst', mststandardobjekt };
    await this.dialogs.openDialog(SpracheingabePage, inputs);
    await this.load();
  }

  private async load(): Promise<void> {
    await this.db.createMissing();
    this.faults.set((await this.db.query(qb.selectFrom('vrk_stoerung').selectAll())).rows);
    this.state.set(`${this.faults().length} on the device`);
  }
}
