import { inject, Injectable } from '@angular/core';

import { Store } from '../../../platform/store';
import { DbService } from '../../db/db.service';
import { among, qb } from '../../db/statements';

const KEY = 'bauteile_unterwegs';

/**
 * A component that was changed is marked by its installation. That goes up first and loses its mark,
 * so until the components have followed they are remembered here, over the end of the app too.
 */
@Injectable({ providedIn: 'root' })
export class ComponentMarks {
  readonly #db = inject(DbService);
  readonly #store = inject(Store);

  remember(ids: readonly number[]): Promise<void> {
    return this.#store.set(KEY, JSON.stringify(ids));
  }

  /** Marks the installations of those that are still remembered, under whatever id they have now. */
  async markAgain(): Promise<void> {
    const ids: number[] = JSON.parse(this.#store.get(KEY) || '[]');
    if (!ids.length) return;
    const installations = qb
      .selectFrom('vrk_anlagen_teile')
      .select('anlage_id')
      .where('id', 'in', among(ids));
    await this.#db.query(
      qb.updateTable('vrk_anlagen').set({ in_bearbeitung: 1 }).where('id', 'in', installations),
    );
    await this.#store.remove(KEY);
  }
}
