/*
 * Shows the row with a code in its two forms, with and without printing, and the scan of a list.
 * The first row lives from one signal: replacing the code writes it, and printing reads it, so the
 * label carries what is on the screen. The constructor sets up a printer by name and
 * configuration.
 */
import { Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular';

import { CodeRowComponent } from '../app/components/code/code-row.component';
import { Codes } from '../app/components/code/codes.service';
import { DbService } from '../app/services/db/db.service';
import { insertMany, qb } from '../app/services/db/statements';
import { LabelPrinter } from '../app/services/labels/label-printer.service';
import { SharedService } from '../app/services/state/shared.service';
import { GalleryFrameComponent } from './gallery-frame.component';

const ANLAGE = { name: 'Lüftung Halle 3', lvpos: '01.02', anzahl: 3 };

/** The code in the form of an installation, and the scan of a list. */
@Component({
  selector: 'gallery-codes',
  imports: [CodeRowComponent, GalleryFrameComponent, IonButton],
  providers: [LabelPrinter],
  template: `
    <gallery-frame titel="Codes and labels">
      <code-row [code]="code()" [printable]="true" (scan)="replace()" (print)="print()" />
      <p>A code in a new record, without a printer:</p>
      <code-row [code]="newCode" />
      <p>
        <ion-button expand="block" [disabled]="codes.scanning()" (click)="scan()">Scan</ion-button>
      </p>
      <p>
        Result: <output>{{ result() }}</output>
      </p>
    </gallery-frame>
  `,
})
export class CodesGallery {
  protected readonly codes = inject(Codes);
  private readonly db = inject(DbService);
  /**
   * Comes from the providers of this component, so it lives and ends with it.
   */
  private readonly printer = inject(LabelPrinter);

  /**
   * Made once for each component; `codes` has to be declared above.
   */
  protected readonly newCode = this.codes.newCode();
  protected readonly code = signal('71780912345');
  protected readonly result = signal('');

  constructor() {
    inject(SharedService).druckername.set('ZQ-320');
    // Leaves one active configuration, whatever was stored before. A constructor can't wait, so
    // the row may arrive shortly after the page is shown.
    void this.db.querybatch([
      qb.deleteFrom('vrk_druckerkonf'),
      insertMany('vrk_druckerkonf', [{ aktiv: 1, zplcode: '^XA#6#__^FD#2#^FS__^FD#4#^FS^XZ' }]),
    ]);
  }

  protected async replace(): Promise<void> {
    const code = await this.codes.replace('anlagen', { id: 0, barcode: this.code() });
    // Without a new code the old one stays.
    if (code) this.code.set(code);
  }

  protected async scan(): Promise<void> {
    // Only null and undefined become "nothing"; an empty text would leave the line empty.
    this.result.set((await this.codes.scan()) ?? 'nothing');
  }

  protected async print(): Promise<void> {
    // Handed to the printer as a callback; until it is called, the result line keeps its former
    // text.
    const printed = () => this.result.set('printed');
    await this.printer.print({ ...ANLAGE, code: this.code(), kind: 'Anlage' }, printed);
  }
}
