import { Component, DestroyRef, inject, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { BarMessageComponent } from '../../components/bar/bar-message.component';

const MESSAGE_TIME = 3000;

/** What a form says in its bottom bar for a moment after it has saved. */
@Component({
  selector: 'saved-message',
  imports: [BarMessageComponent, TranslatePipe],
  template: `<bar-message [text]="key() && (key() | translate)" />`,
})
export class SavedMessageComponent {
  protected readonly key = signal('');
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.clear());
  }

  show(key: string): void {
    this.clear();
    this.key.set(key);
    this.timer = setTimeout(() => this.clear(), MESSAGE_TIME);
  }

  /** What it says isn't true any more. */
  clear(): void {
    clearTimeout(this.timer);
    this.key.set('');
  }
}
