import { Injectable } from '@angular/core';
import { Badge } from '@capawesome/capacitor-badge';

/** The number on the app's icon. */
@Injectable({ providedIn: 'root' })
export class IconBadge {
  #shown?: number;

  /** 0 takes it away. Fails where icons have no numbers. */
  async set(count: number): Promise<void> {
    // on iOS each 0 would clear the notifications of the whole app
    if (count === this.#shown) return;
    await Badge.set({ count });
    this.#shown = count;
  }
}
