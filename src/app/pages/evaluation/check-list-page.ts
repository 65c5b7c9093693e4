import { Directive, inject } from '@angular/core';

import { DialogService } from '../../components/dialog/dialog.service';
import { onViewEntered } from '../../services/screen/view-entered';
import { CheckDeletion } from '../../services/transfer/evaluations/check-deletion.service';
import { ListPage } from '../list/list-page';
import type { EntryRow } from '../list/rows/rows';
import { OpenEvaluation } from './open';

/** The list of a module's checks, from which their evaluations open. */
@Directive()
export abstract class CheckListPage<Row extends EntryRow = EntryRow> extends ListPage<Row> {
  protected readonly checks = inject(CheckDeletion);
  protected readonly dialogs = inject(DialogService);
  protected readonly evaluation = inject(OpenEvaluation);

  constructor() {
    super();
    // the evaluation on top has changed how much is done
    onViewEntered(() => this.loadElemente());
  }
}
