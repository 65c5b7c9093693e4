/*
 * Opens the popover with the details of an activity on fixed data, so that its forms can be
 * compared without a database. The buttons differ in `typ` and in which of the two records goes in
 * as `aktdata`.
 */
import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular';

import { PopuphelperPage } from '../app/components/activity/aktinfo.page';
import { DialogService } from '../app/components/dialog/dialog.service';
import { GalleryFrameComponent } from './gallery-frame.component';

/**
 * The list and the bold text show which formatting survives. Should a script run from this text,
 * the number in the alert tells which of the two it was.
 */
const ELEMENTS = `<h4>Haus A</h4><ul><li>Lüftungsanlage <b>L-04</b></li><li>Kessel 2</li></ul>
  <script>alert(1)</script><img src="x" onerror="alert(2)">Dach`;

@Component({
  selector: 'gallery-aktinfo',
  imports: [GalleryFrameComponent, IonButton],
  template: `
    <gallery-frame titel="Details of an activity">
      <ion-button expand="block" (click)="dialogs.openPopover(page, { typ: 'akt', aktdata: once })">
        One-time
      </ion-button>
      <ion-button expand="block" (click)="dialogs.openPopover(page, { typ: 'akt', aktdata: bare })">
        One-time, without description and priority
      </ion-button>
      <ion-button expand="block" (click)="dialogs.openPopover(page, { typ: 'rma', aktdata: once })">
        Periodical
      </ion-button>
    </gallery-frame>
  `,
})
export class AktinfoGallery {
  protected readonly dialogs = inject(DialogService);
  protected readonly page = PopuphelperPage;
  protected readonly once = {
    beschreibung: 'Filter wechseln und Riemen prüfen.\nSchlüssel liegt beim Pförtner.',
    ih: '0',
    prioname: 'Hoch',
    typ2: 'Instandsetzung',
    elemente: ELEMENTS,
  };
  /**
   * Copies `once`, which therefore has to be declared above it.
   */
  protected readonly bare = { ...this.once, beschreibung: '', ih: 1 };
}
