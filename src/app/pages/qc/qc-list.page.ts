import { Component, inject } from '@angular/core';

import { DownloadSearch } from '../../services/transfer/download/download-search';
import { CheckListPage } from '../evaluation/check-list-page';
import { ModuleListComponent } from '../list/module-list.component';
import { QcErstellerPage } from './create/qc-ersteller.page';
import { localChecks, type QcListRow } from './qc-list-data';
import { qcDownload } from './transfer/qc-download';
import { QuickCheckUpload } from './transfer/quick-check-upload.service';

/** The quick checks on the device. */
@Component({
  selector: 'app-qc-liste',
  imports: [ModuleListComponent],
  templateUrl: './qc-list.page.html',
})
export class QcListePage extends CheckListPage<QcListRow> {
  private readonly upload = inject(QuickCheckUpload);

  protected readonly kind = { element: 'quickcheck' } as const;
  protected readonly deleteQuestion = 'CHECK.LIST.message3';
  protected readonly search = new DownloadSearch(qcDownload());

  protected readElemente(): Promise<QcListRow[]> {
    return localChecks(this.db, this.translate);
  }

  protected deleteRecord({ id }: QcListRow): Promise<void> {
    return this.checks.delQC([id]);
  }

  protected send(ids: readonly number[]): Promise<void> {
    return this.upload.upload(ids);
  }

  protected async toBewertung({ id, special }: QcListRow): Promise<void> {
    await this.evaluation.quickCheck(id, special);
  }

  protected async createQC(): Promise<void> {
    if (this.road.busy()) return;
    const created = await this.dialogs.openDialog(QcErstellerPage);
    if (!created) return;
    await this.loadElemente();
    await this.evaluation.quickCheck(created.id, created.special);
  }
}
