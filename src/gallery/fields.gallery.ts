import { Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular';

import { DateTimePickerComponent } from '../app/components/datum/datetimepicker.component';
import { DialogService } from '../app/components/dialog/dialog.service';
import { PopoverlistePage } from '../app/components/select/popoverliste.page';
import { askSignature } from '../app/components/unterschrift/sppad.component';
import { AuswahlelementPage } from '../app/pages/evaluation/questions/auswahlelement.page';
import { GalleryFrameComponent } from './gallery-frame.component';

@Component({
  selector: 'gallery-fields',
  imports: [DateTimePickerComponent, GalleryFrameComponent, IonButton],
  template: `
    <gallery-frame titel="Dates, signature, small lists">
      <h2>Date</h2>
      <app-datetimepicker
        field_id="day"
        [modelvariable]="day()"
        [emitchange]="true"
        [showclear]="true"
        (do)="day.set($event)"
      />
      <h2>Date and time</h2>
      <app-datetimepicker
        field_id="time"
        [isdatetime]="true"
        [modelvariable]="time()"
        [emitchange]="true"
        [min]="2023"
        [max]="2027"
        (do)="time.set($event)"
      />
      <h2>Before the years on offer</h2>
      <app-datetimepicker
        field_id="old"
        [min]="2025"
        [modelvariable]="old()"
        [emitchange]="true"
        (do)="old.set($event)"
      />
      <h2>Dialogs</h2>
      <ion-button expand="block" (click)="sign(false)">Signature</ion-button>
      <ion-button expand="block" (click)="sign(true)">Obligatory signature</ion-button>
      <ion-button expand="block" (click)="exchange()">Element choice</ion-button>
      <ion-button expand="block" (click)="pick(tags)">Pick list</ion-button>
      <ion-button expand="block" (click)="pick([])">Empty pick list</ion-button>
      @if (image()) {
        <img [src]="image()" alt="Signature" />
      }
      <p>
        Result: <output>{{ result() }}</output>
      </p>
    </gallery-frame>
  `,
})
export class FieldsGallery {
  private readonly dialogs = inject(DialogService);

  protected readonly day = signal('');
  protected readonly time = signal('2024-05-03T08:15:00.000Z');
  protected readonly old = signal('2024-05-03');
  protected readonly image = signal('');
  protected readonly result = signal('');

  protected readonly tags = [
    { id: 'E200341', bezeichnung: 'E200341', barcode: '' },
    { id: 'E200342', bezeichnung: 'Feuerlöscher im Treppenhaus Nord', barcode: '40123455' },
  ];

  protected async sign(obligatory: boolean): Promise<void> {
    const image = await askSignature(this.dialogs, { unterschrieffverpflichten: obligatory });
    this.image.set(image ?? '');
    this.result.set(image ? 'signed' : JSON.stringify(image));
  }

  protected async exchange(): Promise<void> {
    const elemente = Array.from({ length: 300 }, (_, i) => ({
      id: i + 1,
      name: `Frage ${i + 1}: Sind alle Wartungsklappen zugänglich, beschriftet und dicht?`,
      pflicht: i % 2,
      fotopflicht: 1,
    }));
    const choice = await this.dialogs.openDialog(AuswahlelementPage, {
      elemente,
      titel: 'Frage austauschen',
      text: 'Bitte wählen Sie eine Frage',
      farbe: 'qs',
    });
    this.result.set(JSON.stringify(choice));
  }

  protected async pick(liste: typeof this.tags): Promise<void> {
    const choice = await this.dialogs.openPopover(PopoverlistePage, {
      liste,
      titel: 'RFID-Auswahl',
      text: 'Bitte wählen Sie ein Etikett aus',
      buttontext: 'abbrechen',
    });
    this.result.set(JSON.stringify(choice));
  }
}
