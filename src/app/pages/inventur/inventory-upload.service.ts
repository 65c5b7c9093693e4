import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { type Db, DbService } from '../../services/db/db.service';
import type { Row } from '../../services/db/schema';
import { among, qb } from '../../services/db/statements';
import { ElementDeletion } from '../../services/elements/delete.service';
import { fetchOthersResults } from '../../services/inventories/delivery';
import { NUMBER, photosOfItems } from '../../services/inventories/results';
import { INVENTORY, INVENTORY_RESULT } from '../../services/records/equipment';
import { Server } from '../../services/server/call';
import { FIRST_LOCAL_ID } from '../../services/server/ids';
import { ModuleUpload } from '../../services/transfer/modules/module-upload.service';
import { type Held, heldByPlaces, newItemsIn } from '../../services/transfer/upload/holders';
import type { IdPair } from '../../services/transfer/upload/id-pairs';
import { RecordPost } from '../../services/transfer/upload/record-post.service';
import { named, type UploadResults } from '../../services/transfer/upload/upload-results';
import { UploadRoad } from '../../services/transfer/upload/upload-road.service';

type Result = Row<'vrk_equipment_inventur_detail'>;

/** Sends inventories with their results, after the equipment that was changed and that they name. */
@Injectable({ providedIn: 'root' })
export class InventoryUpload {
  readonly #db = inject(DbService);
  readonly #deletion = inject(ElementDeletion);
  readonly #modules = inject(ModuleUpload);
  readonly #post = inject(RecordPost);
  readonly #road = inject(UploadRoad);
  readonly #server = inject(Server);
  readonly #translate = inject(TranslateService);

  /** Asks before. Completes when it is over, however it ended. */
  async upload(ids: readonly number[]): Promise<void> {
    const count = ids.length;
    const key = count === 1 ? 'INVENTORY.message7' : 'INVENTORY.message6';
    await this.#road.go({
      question: this.#translate.instant(key, { count }),
      text: 'INVENTORY.uploading',
      lock: 'inventur',
      sends: async () => ({ equipment: await changedItems(this.#db, ids) }),
      load: async () => {
        const items = await changedItems(this.#db, ids);
        return {
          pictures: await photosOfItems(this.#db, ids),
          records: async ({ results }) => {
            await this.#modules.send('equipment', items, { results });
            const sent = await this.#inventuren_hochladen(ids, results);
            // what stays is still counted here
            return { count: sent.length, free: sent.map(({ altID }) => altID) };
          },
        };
      },
    });
  }

  #inventuren_hochladen(ids: readonly number[], results: UploadResults): Promise<IdPair[]> {
    return this.#post.inTurn(results, async () => {
      const waiting = await this.#waiting(ids);
      const here = await this.#stored(ids.filter((id) => !results.stays('inventur', id)));
      for (const row of here)
        results.set(named('inventur', row), waiting.get(row.id) ?? { is: 'unclear' });
      const ready = here.map(({ id }) => id).filter((id) => !waiting.has(id));
      if (!ready.length) return [];
      const known = await fetchOthersResults(this.#server, this.#db, ready);
      const rows = await this.#stored(ready.filter((id) => known.includes(id)));
      if (!rows.length) return [];
      const counted = await this.#db.query(
        qb
          .selectFrom('vrk_equipment_inventur_detail')
          .selectAll()
          .where('inventur_id', 'in', among(rows.map(({ id }) => id)))
          .orderBy('id'),
      );
      const body = {
        inventuren: rows.map(INVENTORY.entry),
        inventurend: counted.rows.map(withoutGonePlaces).map(INVENTORY_RESULT.entry),
      };
      const cargo = { func: 'uploadInventur', body, kind: 'inventur', rows, results } as const;
      return this.#post.post(cargo, (pairs) =>
        this.#deletion.deleteInventories(pairs.map(({ altID }) => altID)),
      );
    });
  }

  async #stored(ids: readonly number[]) {
    const { rows } = await this.#db.query(
      qb.selectFrom('vrk_equipment_inventur').selectAll().where('id', 'in', among(ids)),
    );
    return rows;
  }

  /** Those whose results the server would misunderstand. */
  async #waiting(ids: readonly number[]): Promise<Held> {
    const items = await newItemsIn(this.#db, ids);
    const places = await heldByPlaces(this.#db, ids, {
      table: 'vrk_equipment_inventur_detail',
      key: 'inventur_id',
    });
    const held = Array.from(
      items,
      ([id, by]) => [id, { is: 'held', why: 'itemfirst', by }] as const,
    );
    return new Map([...held, ...places]);
  }
}

/** What the inventories name and the server doesn't have as it is here. */
async function changedItems(db: Db, ids: readonly number[]): Promise<number[]> {
  const counted = qb
    .selectFrom('vrk_equipment_inventur_detail')
    .select('equipment_id')
    .where('inventur_id', 'in', among(ids));
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_equipment')
      .select('id')
      .where(NUMBER, 'in', counted)
      .where((row) => row.or([row('in_bearbeitung', '=', 1), row('online_id', '=', 0)])),
  );
  return rows.map(({ id }) => id);
}

/** On the server, the id of a place that was deleted here could only be another one's. */
function withoutGonePlaces(row: Result): Result {
  const known = (id: number) => (id < FIRST_LOCAL_ID ? id : 0);
  const { gebaeude_id, geschoss, raum_id } = row;
  return {
    ...row,
    gebaeude_id: known(gebaeude_id),
    geschoss: known(geschoss),
    raum_id: known(raum_id),
  };
}
