import { Component, inject } from '@angular/core';

import { DialogService } from '../../components/dialog/dialog.service';
import { ZbErstellerPage } from '../../components/modals/zb-ersteller/zb-ersteller.page';
import { DownloadSearch } from '../../services/transfer/download-search';
import { AssessmentUpload } from '../../services/transfer/evaluations/assessment-upload.service';
import { CheckDeletion } from '../../services/transfer/evaluations/check-deletion.service';
import { onViewEntered } from '../classes/view-entered';
import { OpenEvaluation } from '../evaluation/open';
import { ListPage } from '../list/list-page';
import { ModuleListComponent } from '../list/module-list.component';
import { zbDownload } from './zb-download';
import { localAssessments, type ZbListRow } from './zb-list-data';

/** The condition assessments on the device. */
@Component({
  selector: 'app-zb-liste',
  imports: [ModuleListComponent],
  templateUrl: './zb-list.page.html',
})
export class ZbListePage extends ListPage<ZbListRow> {
  private readonly checks = inject(CheckDeletion);
  private readonly dialogs = inject(DialogService);
  private readonly evaluation = inject(OpenEvaluation);
  private readonly upload = inject(AssessmentUpload);

  protected readonly kind = { element: 'zustandsbewertung' } as const;
  protected readonly deleteQuestion = 'ZB.LIST.message3';
  protected readonly search = new DownloadSearch(zbDownload());

  constructor() {
    super();
    this.loadObservables();
    // the evaluation on top has changed how much is done
    onViewEntered(() => this.loadElemente());
    void this.loadElemente();
  }

  protected readElemente(): Promise<ZbListRow[]> {
    return localAssessments(this.db, this.translate);
  }

  protected deleteRecord({ id }: ZbListRow): Promise<void> {
    return this.checks.delZB([id]);
  }

  protected send(ids: readonly number[]): Promise<void> {
    return this.upload.upload(ids);
  }

  protected async toBewertung({ id, title: name, typ }: ZbListRow): Promise<void> {
    await this.evaluation.assessment({ id, name, typ });
  }

  protected async createZB(): Promise<void> {
    if (this.road.busy()) return;
    const created = await this.dialogs.openDialog(ZbErstellerPage);
    if (!created) return;
    await this.loadElemente();
    await this.evaluation.assessment(created);
  }
}
