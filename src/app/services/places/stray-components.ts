import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { Db } from '../db/db.service';
import { OverlaysService } from '../screen/overlays.service';

/** Watches over downloads that bring components without their installations: no list shows them. */
@Injectable({ providedIn: 'root' })
export class StrayComponents {
  readonly #overlays = inject(OverlaysService);
  readonly #translate = inject(TranslateService);

  /**
   * Stores a download. When more components than before lack their installation the user decides;
   * after a "no" it fails, and the transaction leaves everything as it was.
   */
  async watch(tx: Db, store: () => Promise<void>): Promise<void> {
    const before = await count(tx);
    await store();
    const n = (await count(tx)) - before;
    if (n <= 0) return;
    const text = (key: string): string => this.#translate.instant(key, { n });
    const agreed = await this.#overlays.confirm(
      text('GENERAL.ALERTS.strayparts'),
      text('GENERAL.ALERTS.attention'),
      text('GENERAL.BUTTONS.continue'),
    );
    if (!agreed) throw new Error(text('GENERAL.ALERTS.unchanged'));
  }
}

async function count(db: Db): Promise<number> {
  const { rows } = await db.query<{ n: number }>({
    sql: `SELECT count(*) AS n FROM vrk_anlagen_teile
      WHERE anlage_id NOT IN (SELECT id FROM vrk_anlagen)`,
    parameters: [],
  });
  return rows[0].n;
}
