import { Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { ElementWalk } from '../../services/evaluation/element-walk';
import type { Header } from '../../services/evaluation/walk';
import type { TreeTexts } from '../../services/places/element-tree';
import { OverlaysService } from '../../services/tools/overlays.service';
import { QcBarComponent } from './qc-bar.component';
import { type QuickCheck, specialCheck } from './qc-check';
import { QC_PROVIDERS, QcFrameComponent } from './qc-frame.component';

/** The quick check whose elements are asked the questions of their own category. */
@Component({
  selector: 'app-qc-sbewertung',
  imports: [QcBarComponent, QcFrameComponent, TranslatePipe],
  template: `
    <qc-frame [describe]="describe">
      <div class="column">
        <qc-bar />
        @if (walk.shown()?.header; as header) {
          <textarea
            #remark
            rows="2"
            [attr.aria-label]="'CHECK.writeremark' | translate"
            [placeholder]="'CHECK.writeremark' | translate"
            [value]="header.bemerkung"
            (input)="changebem(header, remark.value)"
          ></textarea>
        }
      </div>
    </qc-frame>
  `,
  styles: `
    textarea {
      display: block;
      box-sizing: border-box;
      width: calc(100% - 16px);
      margin: 8px 8px 0;
      border: 1px solid var(--ion-border-color);
      border-radius: var(--radius);
      padding: 12px;
      background: var(--surface);
      color: inherit;
      font: inherit;
      resize: vertical;
    }
  `,
  providers: QC_PROVIDERS,
})
export class QcSbewertungPage {
  protected readonly walk = inject(ElementWalk);
  private readonly overlays = inject(OverlaysService);

  protected readonly describe = async (check: QuickCheck, texts: TreeTexts) =>
    specialCheck(check, texts);

  /** With every letter: whoever types may be called away. */
  protected changebem(header: Header, text: string): void {
    void this.overlays.stored(() => this.walk.changebem(header, text));
  }
}
