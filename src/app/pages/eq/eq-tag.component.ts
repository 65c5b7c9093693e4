import { Component, computed, inject, input, output } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { DialogService } from '../../components/dialog/dialog.service';
import { FieldButtonComponent } from '../../components/fields/field-button.component';
import { FixedFieldComponent } from '../../components/fields/fixed-field.component';
import { PopoverlistePage } from '../../components/select/popoverliste.page';
import { RfidService } from '../../services/rfid/rfid.service';
import { OverlaysService } from '../../services/screen/overlays.service';

/** The tag of an item, for a form with the class `fields`: the reader's free ones can be given to it. */
@Component({
  selector: 'eq-tag',
  imports: [FieldButtonComponent, FixedFieldComponent, TranslatePipe],
  template: `
    @let name = 'GENERAL.GENERAL.rfid' | translate;
    @if (shown()) {
      @if (fixed()) {
        <fixed-field [name]="name" [value]="rfid()" />
      } @else {
        <h2>{{ name }}</h2>
        <field-button
          [label]="name"
          [text]="rfid() || ('EQUIPMENT.notag' | translate)"
          [pale]="!rfid()"
          (open)="edit_scanrfid()"
        />
      }
    }
  `,
  styles: ':host { display: block }',
})
export class EqTagComponent {
  private readonly dialogs = inject(DialogService);
  private readonly overlays = inject(OverlaysService);
  private readonly reader = inject(RfidService);
  private readonly translate = inject(TranslateService);

  readonly rfid = input.required<string | null>();
  /** It keeps the one that it has. */
  readonly fixed = input(false);

  readonly chosen = output<string>();

  /** Without a reader there are only those that it has left. */
  protected readonly shown = computed(
    () => this.reader.userfid() || this.reader.freeRFIDs().length > 0,
  );

  protected async edit_scanrfid(): Promise<void> {
    const text = (key: string): string => this.translate.instant(key);
    const free = this.reader.freeRFIDs();
    if (!free.length)
      return this.overlays.presentAlert(text('EQUIPMENT.message20'), text('GENERAL.ALERTS.info'));
    const closed = await this.dialogs.openPopover(PopoverlistePage, {
      liste: free.map((tag) => ({ id: tag, bezeichnung: tag, barcode: '' })),
      farbe: 'bs',
      titel: text('EQUIPMENT.exchagerfid'),
      text: text('EQUIPMENT.selectrfid'),
      buttontext: text('GENERAL.BUTTONS.cancel'),
    });
    if (closed?.selection) this.chosen.emit(`${closed.selection}`);
  }
}
