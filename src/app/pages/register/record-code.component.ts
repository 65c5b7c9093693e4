import { Component, computed, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CodeRowComponent } from '../../components/code/code-row.component';
import { Codes } from '../../components/code/codes.service';
import { Store } from '../../platform/store';
import { LabelPrinter } from '../../services/labels/label-printer.service';
import type { OwnFields, PrintedRecord } from '../../services/labels/record-label';
import { UploadRoad } from '../../services/transfer/upload/upload-road.service';
import type { FormRecord, RecordKind } from '../record/record-kind';

/** The record in a form, with its name and code: a scan replaces that, a printer makes its label. */
@Component({
  selector: 'record-code',
  imports: [CodeRowComponent, TranslatePipe],
  template: `
    @if (name()) {
      <h2>{{ name() }}</h2>
    }
    <code-row
      [code]="record().barcode"
      [disabled]="codes.scanning() || closed()"
      [printable]="printing && record().id > 0 && !(closed() && !record().barcode)"
      (scan)="scan2()"
      (print)="printButton()"
    />
    @if (!valid()) {
      <p role="alert">{{ 'GENERAL.GENERAL.qrcodescan' | translate }}</p>
    }
  `,
  styles: `
    :host {
      display: block;
      margin-top: 16px;
    }
    h2 {
      margin: 0 0 12px;
      font-size: 1.25rem;
      font-weight: 700;
      overflow-wrap: anywhere;
      hyphens: auto;
    }
    p {
      margin-block: 8px 0;
      color: var(--ion-color-danger);
      font-weight: 600;
    }
  `,
})
export class RecordCodeComponent {
  protected readonly codes = inject(Codes);
  private readonly printer = inject(LabelPrinter);
  private readonly road = inject(UploadRoad);
  protected readonly printing = !!inject(Store).get('printername');

  readonly kind = input.required<RecordKind>();
  readonly record = input.required<FormRecord>();
  /** What the label shows, as it stands in the form. */
  readonly label = input.required<() => { record: PrintedRecord; spez: OwnFields }>();
  /** The account takes the code as it is. */
  readonly valid = input(true);
  /** Nothing of the record can be changed. */
  readonly closed = input(false);

  /** Whoever has scanned a code sees at once what it is on. A new record only gets its name below. */
  protected readonly name = computed(() =>
    this.record().id ? `${this.record()[this.kind().name] ?? ''}` : '',
  );

  /** With the new code, which a stored record has by now. */
  readonly replaced = output<string>();

  protected async scan2(): Promise<void> {
    if (this.road.busy()) return;
    const { element, marks } = this.kind();
    const barcode = await this.codes.replace(element, this.record(), { marks });
    if (barcode) this.replaced.emit(barcode);
  }

  protected async printButton(): Promise<void> {
    if (this.road.busy()) return;
    const { element, marks } = this.kind();
    const { record, spez } = this.label()();
    await this.printer.printRecord(element, record, { spez, marks: !this.closed() && marks });
  }
}
