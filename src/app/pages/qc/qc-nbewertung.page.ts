import { Component, inject, viewChild } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { chatboxEllipsesOutline, trashOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/bar/bar-button.component';
import { DbService } from '../../services/db/db.service';
import { removeFiles } from '../../services/evaluation/answers/attached';
import { categoryIds } from '../../services/evaluation/checks/selection';
import type { TreeTexts } from '../../services/evaluation/tree/element-tree';
import { CategorySteps } from '../../services/evaluation/walk/category-steps';
import { ElementWalk } from '../../services/evaluation/walk/element-walk';
import { Pictures } from '../../services/pictures/pictures.service';
import { OverlaysService } from '../../services/screen/overlays.service';
import { CategoryBoxesComponent } from '../evaluation/questions/category-boxes.component';
import { categoryLoss } from '../evaluation/questions/category-loss';
import { QuestionDialogs } from '../evaluation/questions/question-dialogs';
import { recordedIn, removeCategory } from './elements/remove-category';
import { QcBarComponent } from './qc-bar.component';
import { normalCheck, type QuickCheck } from './qc-check';
import { QC_PROVIDERS, QcFrameComponent } from './qc-frame.component';

addIcons({ chatboxEllipsesOutline, trashOutline });

/** The quick check whose elements are asked the questions of all categories, one after the other. */
@Component({
  selector: 'app-qc-nbewertung',
  imports: [
    BarButtonComponent,
    CategoryBoxesComponent,
    QcBarComponent,
    QcFrameComponent,
    TranslatePipe,
  ],
  template: `
    <qc-frame [describe]="describe" [joins]="true" (choose)="categories.restart()">
      <category-boxes [categories]="categories" />
      @if (categories.lists[3]().length) {
        <qc-bar class="column">
          <bar-button
            icon="trash-outline"
            [label]="'CHECK.hidecategory' | translate"
            (do)="confirmDelKat()"
          />
        </qc-bar>
      }
      <bar-button
        ngProjectAs="bar-button"
        icon="chatbox-ellipses-outline"
        state="gc"
        [label]="'GENERAL.ALERTS.remark' | translate"
        [count]="walk.shown()?.header?.bemerkung ? 1 : 0"
        [disabled]="!walk.shown()"
        (do)="changeBM()"
      />
    </qc-frame>
  `,
  providers: [CategorySteps, ...QC_PROVIDERS],
})
export class QcNbewertungPage {
  protected readonly categories = inject(CategorySteps);
  protected readonly walk = inject(ElementWalk);
  private readonly db = inject(DbService);
  private readonly dialogs = inject(QuestionDialogs);
  private readonly overlays = inject(OverlaysService);
  private readonly pictures = inject(Pictures);
  private readonly translate = inject(TranslateService);

  private readonly frame = viewChild.required(QcFrameComponent);

  protected readonly describe = async (check: QuickCheck, texts: TreeTexts) => {
    await this.categories.open(this.db, categoryIds(check.categories), check.asked);
    return normalCheck(check, texts, (_node, header) => this.categories.katref(header));
  };

  /** The main remark. */
  protected changeBM(): Promise<void> {
    const { header } = this.walk.shown()!;
    return this.dialogs.editRemark(header.bemerkung, (text) =>
      this.overlays.stored(() => this.walk.changebem(header, text)),
    );
  }

  /** Takes the category that is shown off the element. */
  protected async confirmDelKat(): Promise<void> {
    const text = (key: string): string => this.translate.instant(key);
    // the element or category that was tapped last may still be on its way
    if (!(await this.overlays.stored(() => this.walk.updateStatus()))) return;
    const shown = this.walk.shown()!;
    const recorded = await recordedIn(this.db, shown);
    const loss = categoryLoss(this.translate, shown.fragen, recorded);
    const question = [text('GENERAL.ALERTS.messagehidecat'), ...loss].join('<br><br>');
    if (!(await this.overlays.confirm(question, text('GENERAL.ALERTS.hidecategorie')))) return;
    await this.overlays.storing(async () => {
      const detached = await removeCategory(this.walk, this.frame().opened.check()!, shown);
      this.categories.restart();
      await this.walk.fragenladen(this.walk.shown()!.node);
      await removeFiles(this.pictures, detached);
    });
  }
}
