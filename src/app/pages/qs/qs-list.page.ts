import { Component, inject } from '@angular/core';

import { DownloadSearch } from '../../services/transfer/download/download-search';
import { CheckListPage } from '../evaluation/check-list-page';
import { ModuleListComponent } from '../list/module-list.component';
import { QsErstellerPage } from './create/qs-ersteller.page';
import { isGeneralDone } from './general-part';
import { hasQuestionnaire, localChecks, type QsListRow } from './qs-list-data';
import { qsDownload } from './transfer/qs-download';
import { ServiceCheckUpload } from './transfer/service-check-upload.service';

/** The service checks on the device, each with its parts. */
@Component({
  selector: 'app-qs-liste',
  imports: [ModuleListComponent],
  templateUrl: './qs-list.page.html',
})
export class QsListePage extends CheckListPage<QsListRow> {
  private readonly upload = inject(ServiceCheckUpload);

  protected readonly kind = { element: 'servicecheck' } as const;
  protected readonly deleteQuestion = 'QS.LIST.message3';
  protected readonly search = new DownloadSearch(qsDownload());

  protected readElemente(): Promise<QsListRow[]> {
    return localChecks(this.db, this.translate);
  }

  protected deleteRecord({ id }: QsListRow): Promise<void> {
    return this.checks.delQS([id]);
  }

  protected async send(ids: readonly number[]): Promise<void> {
    // what the server has already can't be answered any more
    const open = this.elemente().filter(({ selected, closed }) => selected && !closed);
    let incomplete = open.some(({ progress }) => progress!.cls !== 'gc');
    for (const { id } of open.filter(hasQuestionnaire))
      incomplete ||= !(await isGeneralDone(this.db, id));
    return this.upload.upload(ids, incomplete);
  }

  /** The server sends its report once it has them all. */
  protected picturesSent(): Promise<void> {
    return this.upload.pictures();
  }

  /** A part of the check, or its questionnaire. */
  protected async toQSBewertung({ id }: QsListRow, part: QsListRow['typ'] | 'fk'): Promise<void> {
    await this.evaluation.serviceCheck(part, id);
  }

  protected async createQS(): Promise<void> {
    if (this.road.busy()) return;
    if (await this.dialogs.openDialog(QsErstellerPage)) await this.loadElemente();
  }
}
