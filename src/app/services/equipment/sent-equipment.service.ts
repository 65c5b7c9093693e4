import { inject, Injectable } from '@angular/core';

import { DbService } from '../db/db.service';
import type { ColumnName } from '../db/schema';
import { among, qb } from '../db/statements';
import { Server } from '../server/call';
import { log } from '../tools/log';
import { OverlaysService } from '../tools/overlays.service';
import { setKnown } from '../transfer/put-away';
import { UnclearAnswers } from '../upload/unclear-answers.service';
import { equipmentOnServer } from './equipment';

/** What tells an item from another one that was given the same code. */
const SAME = [
  'rfid',
  'zustaendiger',
  'anzahl',
  'bezeichnung',
  'hersteller',
  'anmerkung',
  'objekt_id',
  'gebaeude_id',
  'raum_id',
] as const satisfies readonly ColumnName<'vrk_equipment'>[];

/** Finds new items on the server whose upload had no clear answer: their codes tell. */
@Injectable({ providedIn: 'root' })
export class SentEquipment {
  readonly #db = inject(DbService);
  readonly #overlays = inject(OverlaysService);
  readonly #server = inject(Server);
  readonly #unclear = inject(UnclearAnswers);

  /**
   * Call it before the user is asked whether these go up. What the server has gets its id here, and
   * isn't there twice afterwards; of the others the user is warned.
   */
  async find(ids: readonly number[]): Promise<void> {
    const unclear = await this.#unclear.ids('equipment');
    const asked = ids.filter((id) => unclear.has(id));
    if (!asked.length) return;
    this.#overlays.dowait();
    await this.#find(asked).catch((error) => log('loadEq', error));
    this.#overlays.stopwait();
  }

  async #find(ids: readonly number[]): Promise<void> {
    const items = qb.selectFrom('vrk_equipment').selectAll();
    const { rows } = await this.#db.query(
      items.where('id', 'in', among(ids)).where('online_id', '=', 0),
    );
    const found = new Map<number, number>();
    for (const row of rows) {
      const sent = await equipmentOnServer(this.#server, row.barcode);
      if (sent && SAME.every((name) => `${sent[name] ?? ''}` === `${row[name] ?? ''}`))
        found.set(sent.id, row.id);
    }
    await this.#db.transaction(async (tx) => {
      // it can have been taken over meanwhile
      const here = await tx.query(
        qb
          .selectFrom('vrk_equipment')
          .select('online_id')
          .where('online_id', 'in', among([...found.keys()])),
      );
      for (const { online_id } of here.rows) found.delete(online_id);
      const pairs = [...found].map(([neuID, altID]) => ({ altID, neuID }));
      // the photos follow with the upload
      await tx.querybatch(setKnown('equipment', [], pairs));
    });
  }
}
