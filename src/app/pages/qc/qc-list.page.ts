import { Component, inject } from '@angular/core';

import { DialogService } from '../../components/dialog/dialog.service';
import { QcErstellerPage } from '../../components/modals/qcersteller/qcersteller.page';
import { DownloadSearch } from '../../services/transfer/download-search';
import { CheckDeletion } from '../../services/transfer/evaluations/check-deletion.service';
import { QuickCheckUpload } from '../../services/transfer/evaluations/quick-check-upload.service';
import { onViewEntered } from '../classes/view-entered';
import { OpenEvaluation } from '../evaluation/open';
import { ListPage } from '../list/list-page';
import { ModuleListComponent } from '../list/module-list.component';
import { qcDownload } from './qc-download';
import { localChecks, type QcListRow } from './qc-list-data';

/** The quick checks on the device. */
@Component({
  selector: 'app-qc-liste',
  imports: [ModuleListComponent],
  templateUrl: './qc-list.page.html',
})
export class QcListePage extends ListPage<QcListRow> {
  private readonly checks = inject(CheckDeletion);
  private readonly dialogs = inject(DialogService);
  private readonly evaluation = inject(OpenEvaluation);
  private readonly upload = inject(QuickCheckUpload);

  protected readonly kind = { element: 'quickcheck' } as const;
  protected readonly deleteQuestion = 'CHECK.LIST.message3';
  protected readonly search = new DownloadSearch(qcDownload());

  constructor() {
    super();
    this.loadObservables();
    // the evaluation on top has changed how much is done
    onViewEntered(() => this.loadElemente());
    void this.loadElemente();
  }

  protected readElemente(): Promise<QcListRow[]> {
    return localChecks(this.db, this.translate);
  }

  protected deleteRecord({ id }: QcListRow): Promise<void> {
    return this.checks.delQC([id]);
  }

  protected send(ids: readonly number[]): Promise<void> {
    return this.upload.upload(ids);
  }

  protected async toBewertung({ id, title: name, typ, special }: QcListRow): Promise<void> {
    await this.evaluation.quickCheck({ id, name, typ, special });
  }

  protected async createQC(): Promise<void> {
    if (this.road.busy()) return;
    const created = await this.dialogs.openDialog(QcErstellerPage);
    if (!created) return;
    await this.loadElemente();
    await this.evaluation.quickCheck(created);
  }
}
