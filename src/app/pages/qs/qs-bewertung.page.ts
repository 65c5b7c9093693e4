import { Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import {
  clipboardOutline,
  copyOutline,
  pencilOutline,
  trashOutline,
  warningOutline,
} from 'ionicons/icons';

import { BarButtonComponent } from '../../components/bar/bar-button.component';
import { CategoryWalk } from '../../services/evaluation/categories/category-walk';
import { ConfigurationService } from '../../services/state/configuration.service';
import type { Aktion } from '../evaluation/questions/actions';
import { QuestionDialogs } from '../evaluation/questions/question-dialogs';
import { ShownDefects } from '../evaluation/shown-defects';
import { ShownMeasures } from '../evaluation/shown-measures';
import { generalEvaluation } from './qs-asking';
import { QsCategories } from './qs-categories';
import type { ServiceCheck } from './qs-check';
import { QS_PROVIDERS, QsFrameComponent } from './qs-frame.component';

addIcons({ clipboardOutline, copyOutline, pencilOutline, trashOutline, warningOutline });

/** The general evaluation of a service check, whose categories can be named, doubled and left out. */
@Component({
  selector: 'app-qs-bewertung',
  imports: [BarButtonComponent, QsFrameComponent, TranslatePipe],
  template: `
    <qs-frame
      part="qs"
      [titel]="'QS.answering' | translate"
      [describe]="describe"
      (do)="fragenaktionen($event)"
    >
      @if (walk.aktuell(); as kategorie) {
        <div class="column bar">
          @if (!hidedubletten) {
            <bar-button
              icon="pencil-outline"
              [label]="'DA.OBJECTS.rename' | translate"
              (do)="categories.setKatName(kategorie)"
            />
            @if (kategorie.komp < 0) {
              <bar-button
                icon="copy-outline"
                [label]="'QS.duplicate' | translate"
                [count]="kategorie.ndup"
                (do)="categories.setDublette(kategorie)"
              />
            }
          }
          <bar-button
            icon="trash-outline"
            [label]="'CHECK.hidecategory' | translate"
            (do)="categories.confirmDelKat(kategorie)"
          />
          <bar-button
            icon="clipboard-outline"
            state="gc"
            [label]="'MN.measures' | translate"
            [count]="measures.itemMn()"
            (do)="measures.mnCreate()"
          />
        </div>
      }
      @if (defects.mangelmodulaktiv() && walk.aktuell()?.komp === -1) {
        <bar-button
          ngProjectAs="bar-button"
          icon="warning-outline"
          state="gc"
          [label]="'REGISTER.defects' | translate"
          [count]="defects.mangelCount()"
          (do)="defects.mglListe()"
        />
      }
    </qs-frame>
  `,
  styles: `
    .bar {
      display: flex;
      flex-wrap: wrap;
    }
  `,
  providers: [...QS_PROVIDERS, QsCategories, ShownDefects, ShownMeasures],
})
export class QsBewertungPage {
  protected readonly categories = inject(QsCategories);
  protected readonly defects = inject(ShownDefects);
  protected readonly measures = inject(ShownMeasures);
  protected readonly walk = inject(CategoryWalk);
  private readonly configuration = inject(ConfigurationService);
  private readonly dialogs = inject(QuestionDialogs);

  protected readonly hidedubletten = this.isOn('servicecheck_dubletten');

  protected readonly describe = (check: ServiceCheck) =>
    generalEvaluation(check, this.isOn('qsfotobemerkungverpflichten'));

  protected async fragenaktionen(aktion: Aktion): Promise<void> {
    if (aktion.funktion === 'mn') return this.measures.mnCreate(aktion.frage);
    await this.dialogs.fragenaktionen(aktion);
    if (aktion.funktion === 'deakt') await this.categories.afterHiding(aktion.frage);
  }

  private isOn(key: string): boolean {
    return this.configuration.getConfvalue(key) === '1';
  }
}
