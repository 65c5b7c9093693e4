import { inject, Injectable } from '@angular/core';
import type { Compilable } from 'kysely';

import { type Db, DbService } from '../db/db.service';
import { among, type BatchElement, qb } from '../db/statements';
import { Pictures } from '../pictures/pictures.service';
import { dequeueRecords } from '../pictures/queue';
import { log } from '../tools/log';
import { deleteValues } from './delete-values';
import { PLACE_KINDS, type PlaceKind, PLACES } from './kinds';

/** Record ids. Floors stand among the rooms. */
type Found = Record<PlaceKind, readonly number[]>;

/**
 * Deletes records on this device with everything below them: all of it or, with a failure, nothing.
 * After objects were deleted, `getObjekteArray` has to follow.
 */
@Injectable({ providedIn: 'root' })
export class ElementDeletion {
  readonly #db = inject(DbService);
  readonly #pictures = inject(Pictures);

  delObjekt(id: number): Promise<void> {
    return this.#delete({ objekte: [id] });
  }

  delGebaeude(ids: readonly number[]): Promise<void> {
    return this.#delete({ gebaeude: ids });
  }

  delEtagen(ids: readonly number[]): Promise<void> {
    return this.#delete({ raeume: ids });
  }

  delRaum(ids: readonly number[]): Promise<void> {
    return this.#delete({ raeume: ids });
  }

  delAnlage(ids: readonly number[]): Promise<void> {
    return this.#delete({ anlagen: ids });
  }

  delBauteil(ids: readonly number[]): Promise<void> {
    return this.#delete({ teile: ids });
  }

  async #delete(chosen: Partial<Found>): Promise<void> {
    const found = await this.#db.transaction(async (tx) => {
      const all = await withAllBelow(tx, chosen);
      await tx.querybatch([
        ...PLACE_KINDS.flatMap((kind) => deletions(kind, all[kind])),
        ...unlink(all),
      ]);
      return all;
    });
    // the records are gone by now: a file that stays behind is no failure
    for (const kind of PLACE_KINDS)
      for (const bilder of PLACES[kind].bilder)
        await this.#pictures
          .delBilder(bilder, found[kind])
          .catch((error) => log(`delBilder ${bilder}`, error));
  }
}

async function withAllBelow(tx: Db, chosen: Partial<Found>): Promise<Found> {
  const idsOf = async (query: Compilable<{ id: number }>) =>
    (await tx.query(query)).rows.map(({ id }) => id);
  // 0 is a record that was never saved, and as a reference it means none
  const saved = (kind: PlaceKind) => (chosen[kind] ?? []).filter((id) => id > 0);

  const objekte = saved('objekte');
  const plant = qb.selectFrom('vrk_anlagen').select('id');
  const anlagen = await idsOf(plant.where('objekt_id', 'in', among(objekte)));
  anlagen.push(...saved('anlagen'));
  const components = qb.selectFrom('vrk_anlagen_teile').select('id');
  const teile = await idsOf(components.where('anlage_id', 'in', among(anlagen)));
  teile.push(...saved('teile'));

  const buildings = qb.selectFrom('vrk_raumbuch_gebaeude').select('id');
  const gebaeude = await idsOf(buildings.where('objekt_id', 'in', among(objekte)));
  gebaeude.push(...saved('gebaeude'));
  const rooms = qb.selectFrom('vrk_raumbuch').select('id');
  const floors = rooms.where('geschoss', '=', 0).where('gebaeude', 'in', among(gebaeude));
  const raeume = [...saved('raeume'), ...(await idsOf(floors))];
  raeume.push(...(await idsOf(rooms.where('geschoss', 'in', among(raeume)))));
  return { objekte, gebaeude, raeume, anlagen, teile };
}

function deletions(kind: PlaceKind, ids: readonly number[]): BatchElement[] {
  const { table, bilder } = PLACES[kind];
  return [
    qb.deleteFrom(table as 'vrk_raumbuch').where('id', 'in', among(ids)),
    deleteValues(kind, among(ids)),
    ...bilder.map((each) => dequeueRecords(each, ids)),
  ];
}

/** Installations and components outlive the building or room that they stand in. */
function unlink({ gebaeude, raeume }: Found): BatchElement[] {
  return [
    qb.updateTable('vrk_anlagen').set({ geb_id: 0 }).where('geb_id', 'in', among(gebaeude)),
    qb.updateTable('vrk_anlagen').set({ raum_id: 0 }).where('raum_id', 'in', among(raeume)),
    qb.updateTable('vrk_anlagen_teile').set({ raum_id: 0 }).where('raum_id', 'in', among(raeume)),
  ];
}
