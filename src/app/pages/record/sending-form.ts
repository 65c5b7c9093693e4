import { Directive, inject } from '@angular/core';

import { type Draft, MstForm } from './mst-form';
import { MstUpload } from './mst-upload.service';
import type { MstKind } from './store-record';
import { WhileSendingDirective } from './while-sending.directive';

/** A form that can also send its record. It has `WhileSendingDirective` as a host directive. */
@Directive()
export abstract class SendingForm<K extends MstKind, R extends Draft> extends MstForm<K, R> {
  protected readonly sending = inject(WhileSendingDirective);
  private readonly upload = inject(MstUpload);

  /** What stays on the device stays open, too. */
  protected async hochladen(): Promise<void> {
    if (!(await this.save(false))) return;
    const left = await this.sending.wait(this.upload.send(this.element, this.mst()!.id));
    if (left) this.mst.update((mst) => ({ ...mst!, ...left }));
    else this.dialog.close();
  }
}
