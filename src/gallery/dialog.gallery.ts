/*
 * Opens one sample component in the ways that the dialog service knows, with different inputs and
 * options. The sample closes itself through its `DialogRef`, with the typed text or with no value.
 * That value settles the promise which the service gave to the button, and `show()` prints it.
 */
import { Component, inject, input, signal } from '@angular/core';
import { IonButton, IonInput, IonToolbar } from '@ionic/angular';

import { DialogFrameComponent } from '../app/components/dialog/dialog-frame.component';
import { DialogRef } from '../app/components/dialog/dialog-ref';
import { DialogService } from '../app/components/dialog/dialog.service';
import { GalleryFrameComponent } from './gallery-frame.component';

/**
 * Fits a dialog as well as a popover, since it reaches its surroundings through `DialogRef` alone.
 * Both inputs have defaults, so a button may pass an empty object.
 */
@Component({
  selector: 'gallery-sample-dialog',
  imports: [DialogFrameComponent, IonButton, IonInput, IonToolbar],
  template: `
    <dialog-frame titel="Sample" [farbe]="farbe()" (back)="dialog.close()">
      <div class="ion-padding">
        <ion-input label="Text" fill="outline" (ionInput)="text.set('' + $event.detail.value)" />
        @for (line of lines(); track $index) {
          <p>{{ line }}</p>
        }
      </div>
      <ion-toolbar footer>
        <ion-button expand="block" (click)="dialog.close(text())">OK</ion-button>
      </ion-toolbar>
    </dialog-frame>
  `,
})
class SampleDialog {
  readonly dialog = inject<DialogRef<string>>(DialogRef);
  readonly farbe = input('dark');
  readonly lines = input<string[]>([]);
  protected readonly text = signal('');

  constructor() {
    // Reads the signal at the moment of the call: after typing "a" it says true, after deleting it
    // again false.
    this.dialog.unsaved = () => this.text() !== '';
  }
}

@Component({
  selector: 'gallery-dialog',
  imports: [GalleryFrameComponent, IonButton],
  template: `
    <gallery-frame titel="Dialogs and popovers">
      <ion-button expand="block" (click)="show(dialogs.openDialog(sample, { lines, farbe: 'qs' }))">
        Dialog
      </ion-button>
      <ion-button expand="block" (click)="show(dialogs.openPopover(sample, { farbe: 'mst' }))">
        Popover
      </ion-button>
      <ion-button expand="block" (click)="show(dialogs.openPopover(sample, { lines }))">
        Popover with more than fits
      </ion-button>
      <ion-button
        expand="block"
        (click)="show(dialogs.openDialog(sample, {}, { restartOnTurn: true }))"
      >
        Starts anew when the screen turns
      </ion-button>
      <ion-button
        expand="block"
        (click)="show(dialogs.openPopover(sample, {}, { closable: false }))"
      >
        Closes by its own buttons only
      </ion-button>
      <p>
        Result: <output>{{ result() }}</output>
      </p>
    </gallery-frame>
  `,
})
export class DialogGallery {
  protected readonly dialogs = inject(DialogService);
  protected readonly sample = SampleDialog;
  protected readonly lines = Array.from({ length: 40 }, (_, i) => `Line ${i + 1}`);
  protected readonly result = signal('');

  /**
   * Gets the promise of a dialog that the template has opened already. Until it closes, the former
   * result stays on the page.
   */
  protected async show(choice: Promise<string | undefined>): Promise<void> {
    // OK without any typing gives an empty text and shows as two quotation marks; going back gives
    // undefined and shows as "nothing".
    this.result.set(JSON.stringify(await choice) ?? 'nothing');
  }
}
