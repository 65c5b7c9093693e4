import { inject, Injectable } from '@angular/core';

import { type Db, DbService } from '../db/db.service';
import { qb } from '../db/statements';
import { type Objekt, SharedService } from '../state/shared.service';
import { ToolsService } from '../state/tools.service';

/** Keeps the list of objects that pages offer for selection. */
@Injectable({ providedIn: 'root' })
export class ObjectCache {
  readonly #db = inject(DbService);
  readonly #shared = inject(SharedService);
  readonly #tools = inject(ToolsService);

  /** Reads the objects anew: call it after every change of `vrk_objekte`. */
  async getObjekteArray(): Promise<void> {
    const { rows } = await this.#db.query(
      qb
        .selectFrom('vrk_objekte')
        .select(['id', 'kurzname', 'qc', 'qs', 'module', 'in_bearbeitung'])
        .orderBy('kurzname'),
    );
    this.#shared.objekte.set(rows);
  }

  /** The objects that the user may see in a module; one without an entry in the rights shows all. */
  getObjekteRechte(modul = '*'): readonly Objekt[] {
    const objekte = this.#shared.objekte();
    const rechte = this.#tools.objekteRechte();
    if (modul === '*' || !Object.hasOwn(rechte, modul)) return objekte;
    const allowed = new Set(rechte[modul]);
    return objekte.filter(({ id }) => allowed.has(id));
  }
}

/** Is the object taken out for data collection on this device? */
export async function checkObjectinBearbeitung(db: Db, objekt_id: number): Promise<boolean> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_objekte')
      .select('id')
      .where('id', '=', objekt_id)
      .where('in_bearbeitung', '=', 1),
  );
  return rows.length > 0;
}
