import { Component } from '@angular/core';

import type { TreeTexts } from '../../services/evaluation/tree/element-tree';
import { MainRemarkComponent } from '../evaluation/main-remark.component';
import { QcBarComponent } from './qc-bar.component';
import { type QuickCheck, specialCheck } from './qc-check';
import { QC_PROVIDERS, QcFrameComponent } from './qc-frame.component';

/** The quick check whose elements are asked the questions of their own category. */
@Component({
  selector: 'app-qc-sbewertung',
  imports: [MainRemarkComponent, QcBarComponent, QcFrameComponent],
  template: `
    <qc-frame [describe]="describe">
      <div class="column">
        <qc-bar />
        <main-remark />
      </div>
    </qc-frame>
  `,
  providers: QC_PROVIDERS,
})
export class QcSbewertungPage {
  protected readonly describe = async (check: QuickCheck, texts: TreeTexts) =>
    specialCheck(check, texts);
}
