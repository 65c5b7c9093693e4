import { Directive, inject } from '@angular/core';

import type { ModuleKind } from '../../services/elements/kinds';
import { KindUpload } from '../record/kind-upload.service';
import { ListPage } from './list-page';
import type { EntryRow } from './rows/rows';

/** The list of a module's records, which go up by themselves. */
@Directive()
export abstract class RecordListPage<Row extends EntryRow = EntryRow> extends ListPage<Row> {
  private readonly upload = inject(KindUpload);

  protected abstract override readonly kind: { readonly element: ModuleKind };

  protected deleteRecord({ id }: Row): Promise<void> {
    return this.deletion.deleteRecords(this.kind.element, [id]);
  }

  protected send(ids: readonly number[]): Promise<void> {
    return this.upload.upload(this.kind.element, ids);
  }
}
