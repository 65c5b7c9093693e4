import { Component, inject } from '@angular/core';

import { DownloadSearch } from '../../services/transfer/download/download-search';
import { onChosen } from '../../services/unfinished/unfinished.service';
import { CheckListPage } from '../evaluation/check-list-page';
import { ModuleListComponent } from '../list/module-list.component';
import type { EntryRow } from '../list/rows/rows';
import { ZbErstellerPage } from './create/zb-ersteller.page';
import { AssessmentUpload } from './transfer/assessment-upload.service';
import { zbDownload } from './transfer/zb-download';
import { localAssessments } from './zb-list-data';

/** The condition assessments on the device. */
@Component({
  selector: 'app-zb-liste',
  imports: [ModuleListComponent],
  templateUrl: './zb-list.page.html',
})
export class ZbListePage extends CheckListPage {
  private readonly upload = inject(AssessmentUpload);

  protected readonly kind = { element: 'zustandsbewertung' } as const;
  protected readonly deleteQuestion = 'ZB.LIST.message3';
  protected readonly search = new DownloadSearch(zbDownload());

  constructor() {
    super();
    onChosen(() => this.createZB());
  }

  protected readElemente(): Promise<EntryRow[]> {
    return localAssessments(this.db, this.translate);
  }

  protected deleteRecord({ id }: EntryRow): Promise<void> {
    return this.checks.delZB([id]);
  }

  protected send(ids: readonly number[]): Promise<void> {
    return this.upload.upload(ids);
  }

  protected async toBewertung({ id }: EntryRow): Promise<void> {
    await this.evaluation.assessment(id);
  }

  protected async createZB(): Promise<void> {
    if (this.road.busy()) return;
    const id = await this.dialogs.openDialog(ZbErstellerPage);
    if (!id) return;
    await this.loadElemente();
    await this.evaluation.assessment(id);
  }
}
