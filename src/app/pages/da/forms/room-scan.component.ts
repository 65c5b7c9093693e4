import { Component, inject, model } from '@angular/core';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { scanOutline } from 'ionicons/icons';

import { Codes } from '../../../components/code/codes.service';
import { roomWithCode } from '../../../services/codes/stored-codes';
import { DbService } from '../../../services/db/db.service';
import type { Place } from '../../../services/places/place';
import { OverlaysService } from '../../../services/screen/overlays.service';

addIcons({ scanOutline });

/** Finds the room of an installation by its label, as a button below the choice of rooms. */
@Component({
  selector: 'room-scan',
  imports: [IonButton, IonIcon, TranslatePipe],
  template: `
    <ion-button fill="outline" [disabled]="codes.scanning()" (click)="scanraum()">
      <ion-icon slot="start" name="scan-outline" />
      {{ 'REGISTER.scanroom' | translate }}
    </ion-button>
  `,
  styles: `
    :host {
      margin-top: 8px;
    }
    ion-button {
      margin-inline: 0;
    }
  `,
})
export class RoomScanComponent {
  protected readonly codes = inject(Codes);
  private readonly db = inject(DbService);
  private readonly overlays = inject(OverlaysService);
  private readonly translate = inject(TranslateService);

  /** Object and building stay as they are. */
  readonly place = model.required<Place>();

  protected async scanraum(): Promise<void> {
    const code = await this.codes.scan();
    if (!code) return;
    const room = await roomWithCode(this.db, code);
    const { objekt_id, geb_id } = this.place();
    if (!room) await this.tell('ANLAGEN.barcodenotfound', 'info');
    else if (room.objekt_id !== objekt_id) await this.tell('ANLAGEN.message18', 'error');
    else if (room.gebaeude !== geb_id) await this.tell('ANLAGEN.message19', 'error');
    else this.place.set({ objekt_id, geb_id, etage_id: room.geschoss, raum_id: room.id });
  }

  private tell(key: string, header: 'info' | 'error'): Promise<void> {
    const text = (each: string) => this.translate.instant(each);
    return this.overlays.presentAlert(text(key), text(`GENERAL.ALERTS.${header}`));
  }
}
