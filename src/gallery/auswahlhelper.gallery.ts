/*
 * Opens the chooser for the element of a new fault, defect or ticket on a downloaded account. The
 * download comes first: it fills the list of objects from which one of the buttons takes its first
 * entry, and the floor to which more rooms can be added. Each step writes its outcome into the
 * same result line.
 */
import { Component, inject, signal } from '@angular/core';
import { IonButton, IonToggle } from '@ionic/angular';

import { DialogService } from '../app/components/dialog/dialog.service';
import { AccountDownload } from '../app/pages/home/account/download/account-download.service';
import { SignIn } from '../app/pages/home/account/sign-in/sign-in.service';
import { AuswahlhelperModal } from '../app/pages/mst/auswahlhelper/auswahlhelper.modal';
import { DbService } from '../app/services/db/db.service';
import { insertMany, qb } from '../app/services/db/statements';
import { SharedService } from '../app/services/state/shared.service';
import { ToolsService } from '../app/services/state/tools.service';
import { row } from '../testing/rows';
import { GalleryFrameComponent } from './gallery-frame.component';

/** What the lists of faults, defects and tickets open for a new one, on the server's account. */
@Component({
  selector: 'gallery-auswahlhelper',
  imports: [GalleryFrameComponent, IonButton, IonToggle],
  template: `
    <gallery-frame titel="Element of a new record">
      <ion-button expand="block" fill="outline" (click)="load()">Download the account</ion-button>
      <ion-button expand="block" (click)="choose('sto')">Fault</ion-button>
      <ion-button expand="block" (click)="choose('mgl')">Defect</ion-button>
      <ion-button expand="block" (click)="choose('mgl', shared.objekte()[0].id)">
        Defect, in the first object
      </ion-button>
      <ion-button expand="block" (click)="choose('ticket')">Ticket</ion-button>
      <p>
        <ion-toggle [checked]="isAdmin()" (ionChange)="isAdmin.set($event.detail.checked)">
          Administrator
        </ion-toggle>
      </p>
      <ion-button expand="block" fill="outline" (click)="addRooms(10_000)">
        10,000 more rooms on the first floor
      </ion-button>
      <p>
        Result: <output>{{ result() }}</output>
      </p>
    </gallery-frame>
  `,
})
export class AuswahlhelperGallery {
  private readonly db = inject(DbService);
  private readonly dialogs = inject(DialogService);
  private readonly download = inject(AccountDownload);
  /**
   * The signal of the service itself, so the toggle changes the role for everything else that
   * reads it.
   */
  protected readonly isAdmin = inject(ToolsService).isAdmin;
  protected readonly shared = inject(SharedService);
  private readonly signIn = inject(SignIn);

  protected readonly result = signal('');

  protected async load(): Promise<void> {
    const account = { url: 'http://localhost:4200', user: 'krause', password: 'werkstatt' };
    // The download is given no account of its own, so the user has to be saved before it runs.
    await this.signIn.saveUser(account, []);
    await this.download.run();
    this.result.set(`${this.shared.objekte().length} objects`);
  }

  /**
   * Without an object the dialog gets the id 0.
   */
  protected async choose(typmst: 'sto' | 'mgl' | 'ticket', objekt_id = 0): Promise<void> {
    this.result.set('');
    const inputs = { typmst, farbe: 'mst', objekt_id };
    const chosen = await this.dialogs.openDialog(AuswahlhelperModal, inputs);
    // `JSON.stringify` gives undefined for undefined, so a dialog that closes without a value
    // shows "nothing"; a null would show as "null".
    this.result.set(JSON.stringify(chosen) ?? 'nothing');
  }

  protected async addRooms(count: number): Promise<void> {
    // Floors lie in the same table as rooms, with 0 as their `geschoss`; a room holds the id of
    // its floor there. Without an order, any floor may be the one that comes back.
    const floors = qb.selectFrom('vrk_raumbuch').selectAll().where('geschoss', '=', 0).limit(1);
    // Throws when there is no floor yet, before anything is written.
    const [{ id: geschoss, objekt_id }] = (await this.db.query(floors)).rows;
    // For 10,000 rooms the ids run from 500,000 to 509,999 and the names from "Raum 1" to "Raum
    // 10000". A second tap makes the same ids again.
    const rooms = Array.from({ length: count }, (_, i) =>
      row('vrk_raumbuch', { id: 500_000 + i, geschoss, objekt_id, bezeichnung: `Raum ${i + 1}` }),
    );
    await this.db.querybatch([insertMany('vrk_raumbuch', rooms)]);
    this.result.set(`${count} rooms`);
  }
}
