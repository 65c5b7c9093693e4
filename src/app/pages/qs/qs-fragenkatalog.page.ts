import { Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { DbService } from '../../services/db/db.service';
import { QuestionDialogs } from '../evaluation/questions/question-dialogs';
import { questionnaire } from './qs-asking';
import type { ServiceCheck } from './qs-check';
import { QS_PROVIDERS, QsFrameComponent } from './qs-frame.component';

/** The questionnaire of a service check: a catalogue of its own, on its own scale. */
@Component({
  selector: 'app-qs-fragenkatalog',
  imports: [QsFrameComponent, TranslatePipe],
  template: `
    <qs-frame
      [titel]="'QS.questionnaire' | translate"
      [describe]="describe"
      (do)="dialogs.fragenaktionen($event)"
    />
  `,
  providers: QS_PROVIDERS,
})
export class QsFragenkatalogPage {
  protected readonly dialogs = inject(QuestionDialogs);
  private readonly db = inject(DbService);

  protected readonly describe = (check: ServiceCheck) => questionnaire(this.db, check);
}
