import { Component, DestroyRef, inject, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

const MESSAGE_TIME = 3000;

/** What a form says in its bottom bar for a moment after it has saved. */
@Component({
  selector: 'saved-message',
  imports: [TranslatePipe],
  template: `
    @if (key()) {
      <p role="status">{{ key() | translate }}</p>
    }
  `,
  styles: `
    p {
      margin-block: 4px;
      /* The bar is dark in both schemes. */
      color: #66d08a;
      font-size: 1.0625rem;
      font-weight: 600;
      text-align: center;
    }
  `,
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
