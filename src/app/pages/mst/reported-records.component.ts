import { Component, inject, input, linkedSignal, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { escapeText } from '../../services/formats/text';
import { OverlaysService } from '../../services/screen/overlays.service';
import { Server } from '../../services/server/call';
import { checkedText, checkMst, type MstElement, type Reported } from './check-mst';

/** What is reported on an element already, once its owner has called `check`. */
@Component({
  selector: 'reported-records',
  template: `
    <div role="status">
      @if (resultcheck()) {
        <h2>{{ resultcheck() }}</h2>
        <ul>
          @for (record of similar(); track $index) {
            <li>Nr {{ record.nr }} - {{ record.beschreibung }}</li>
          }
        </ul>
      }
    </div>
  `,
  styles: `
    ul {
      margin: 0;
      padding: 0;
      list-style: none;
      font-size: 1.0625rem;
    }
    li {
      padding-block: 6px;
      overflow-wrap: anywhere;
      hyphens: auto;
    }
  `,
})
export class ReportedRecordsComponent {
  private readonly overlays = inject(OverlaysService);
  private readonly server = inject(Server);
  private readonly translate = inject(TranslateService);

  readonly typ = input.required<MstElement>();
  readonly id = input.required<number>();
  /** What the heading names, if it isn't the element's own kind. */
  readonly where = input<MstElement>();
  /** Tickets are looked for, not faults. */
  readonly ticket = input(false);

  /** What was found is about one element only. */
  protected readonly resultcheck = linkedSignal({
    source: () => [this.typ(), this.id()],
    computation: () => '',
  });
  protected readonly similar = signal<readonly Reported[]>([]);

  async check(): Promise<void> {
    this.resultcheck.set('');
    this.overlays.dowait();
    try {
      const found = await checkMst(this.server, this.typ(), this.id());
      this.similar.set(found);
      const where = this.where() ?? this.typ();
      this.resultcheck.set(checkedText(this.translate, where, found, this.ticket()));
    } catch (error) {
      await this.overlays.presentAlert(escapeText(error));
    } finally {
      this.overlays.stopwait();
    }
  }
}
