import { Directive, inject } from '@angular/core';

import { KindUpload } from './kind-upload.service';
import { type Draft, ModuleForm } from './module-form';
import type { FormKind } from './store-record';
import { WhileSendingDirective } from './while-sending.directive';

/** A form that can also send its record. It has `WhileSendingDirective` as a host directive. */
@Directive()
export abstract class SendingForm<K extends FormKind, R extends Draft> extends ModuleForm<K, R> {
  protected readonly sending = inject(WhileSendingDirective);
  private readonly upload = inject(KindUpload);

  /** What stays on the device stays open, too. */
  protected async hochladen(): Promise<void> {
    if (!(await this.save(false))) return;
    const left = await this.sending.wait(this.upload.send(this.element, this.record()!.id));
    if (left) this.record.update((record) => ({ ...record!, ...left }));
    else this.dialog.close();
  }
}
