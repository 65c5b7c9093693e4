import { Directive, inject } from '@angular/core';

import type { Db } from '../../services/db/db.service';
import { KindUpload } from './kind-upload.service';
import { type Draft, ModuleForm } from './module-form';
import type { FormKind } from './store-record';
import { WhileSendingDirective } from './while-sending.directive';

/** A form that can also send its record. It has `WhileSendingDirective` as a host directive. */
@Directive()
export abstract class SendingForm<K extends FormKind, R extends Draft> extends ModuleForm<K, R> {
  protected readonly sending = inject(WhileSendingDirective);
  private readonly upload = inject(KindUpload);

  /** Reads the record as it is stored. */
  protected abstract readonly reread: (db: Db, id: number) => Promise<R | undefined>;

  /** What stays on the device stays open, too. */
  protected async hochladen(): Promise<void> {
    if (this.sending.active()) return;
    // from the tap on: what is typed after it was stored would be lost
    if (!(await this.sending.wait(this.send()))) this.dialog.close();
  }

  /** Completes with true when the record stays. */
  private async send(): Promise<boolean> {
    if (!(await this.save(false))) return true;
    // a photo or a choice would come when the record has left
    if (this.dialogs.isCovered(this)) return true;
    const isStored = !this.dialog.unsaved();
    // it will show what others have entered, and not write over it
    this.dialog.rereads = isStored;
    try {
      const left = await this.upload.send(this.element, this.record()!.id);
      if (!left) return false;
      this.patch(left as Partial<R>);
      if (!isStored) return true;
      this.show({ ...this.record()!, ...(await this.reread(this.db, this.record()!.id)) });
      await this.spezChild().reload();
      return true;
    } finally {
      this.dialog.rereads = false;
    }
  }
}
