import { inject, Injectable } from '@angular/core';

import type { Entries } from '../../platform/sqlite/records';
import { DbService } from '../db/db.service';
import type { ColumnName } from '../db/schema';
import { among, qb } from '../db/statements';
import { ELEMENTS } from '../elements/kinds';
import { Server } from '../server/call';
import { recordByCode } from '../server/record-by-code';
import { log } from '../tools/log';
import { OverlaysService } from '../tools/overlays.service';
import { withIds } from '../elements/rows';
import { UnclearAnswers } from './unclear-answers.service';
import { setKnown } from './put-away';

/** How the server is asked for a code, and what tells a record from another one that has the same. */
const CODED = {
  equipment: {
    func: 'loadEq',
    same: [
      'rfid',
      'zustaendiger',
      'anzahl',
      'bezeichnung',
      'hersteller',
      'anmerkung',
      'objekt_id',
      'gebaeude_id',
      'raum_id',
    ] satisfies ColumnName<'vrk_equipment'>[],
  },
  /** The server keeps who made a meter and when, so all else may have changed here since. */
  energie: {
    func: 'loadEnergie',
    same: ['e_datumerstellt', 'e_usererstellt'] satisfies ColumnName<'vrk_energie'>[],
  },
} as const;

type CodedKind = keyof typeof CODED;

export const hasCode = (kind: string): kind is CodedKind => kind in CODED;

/** Finds new records on the server whose upload had no clear answer: their codes tell. */
@Injectable({ providedIn: 'root' })
export class SentByCode {
  readonly #db = inject(DbService);
  readonly #overlays = inject(OverlaysService);
  readonly #server = inject(Server);
  readonly #unclear = inject(UnclearAnswers);

  /**
   * Call it before the user is asked whether these go up. What the server has gets its id here, and
   * isn't there twice afterwards; of the others the user is warned.
   */
  async find(kind: CodedKind, ids: readonly number[]): Promise<void> {
    const unclear = await this.#unclear.ids(kind);
    const asked = ids.filter((id) => unclear.has(id));
    if (!asked.length) return;
    this.#overlays.dowait();
    await this.#find(kind, asked).catch((error) => log(CODED[kind].func, error));
    this.#overlays.stopwait();
  }

  async #find(kind: CodedKind, ids: readonly number[]): Promise<void> {
    const { rows } = await this.#db.query(withIds(kind, ids));
    const found = new Map<number, number>();
    for (const row of rows) {
      const id = await this.#onServer(kind, row as unknown as Entries);
      if (id) found.set(id, row.id);
    }
    await this.#db.transaction(async (tx) => {
      // it can have been taken over meanwhile
      const here = await tx.query(
        qb
          .selectFrom(ELEMENTS[kind].table as 'vrk_equipment')
          .select('online_id')
          .where('online_id', 'in', among([...found.keys()])),
      );
      for (const { online_id } of here.rows) found.delete(online_id);
      const pairs = [...found].map(([neuID, altID]) => ({ altID, neuID }));
      // the photos follow with the upload
      await tx.querybatch(setKnown(kind, [], pairs));
    });
  }

  /** The id that the record has there, if it is the same one. */
  async #onServer(kind: CodedKind, row: Entries): Promise<number | undefined> {
    const { func, same } = CODED[kind];
    const barcode = row['barcode'] as string | null;
    const numbers = same.filter((name) => typeof row[name] === 'number');
    const sent = await recordByCode<Entries>(this.#server, func, numbers, barcode);
    const isSame = sent && same.every((name) => `${sent[name] ?? ''}` === `${row[name] ?? ''}`);
    return isSame ? Number(sent['id']) : undefined;
  }
}
