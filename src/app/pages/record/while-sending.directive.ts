import { ApplicationRef, Directive, inject, signal } from '@angular/core';

import { DialogRef } from '../../components/dialog/dialog-ref';
import { UploadRoad } from '../../services/transfer/upload/upload-road.service';

/**
 * For a dialog that sends its record. Until that is over it stays and takes no input, also when
 * somebody has closed the progress overlay: a tap shows that again. The page makes its frame inert.
 */
@Directive({ host: { '(click)': 'active() && road.busy()' } })
export class WhileSendingDirective {
  readonly #app = inject(ApplicationRef);
  protected readonly road = inject(UploadRoad);
  readonly #active = signal(false);
  readonly active = this.#active.asReadonly();

  constructor() {
    inject(DialogRef).stays = () => this.active() && this.road.busy();
  }

  async wait<T>(sent: Promise<T>): Promise<T> {
    this.#active.set(true);
    const over = sent.finally(() => this.#active.set(false));
    // before the next tap: a photo would come when the record has left
    this.#app.tick();
    return over;
  }
}
