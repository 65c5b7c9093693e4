import { inject, Injectable } from '@angular/core';

import { Store } from '../platform/store';
import { DbService } from './db/db.service';
import { qb } from './db/statements';
import { converttoSQLiteDatetime, getlocalDate } from './formats/dates';
import { log } from './log';

/** The event log on the device. It outlives every reset of the database. */
@Injectable({ providedIn: 'root' })
export class Protokoll {
  readonly #db = inject(DbService);
  readonly #store = inject(Store);

  /** One row for a noteworthy event. A failure never disturbs what is being logged. */
  async log(text: string): Promise<void> {
    try {
      const { insertId } = await this.#db.query(
        qb.insertInto('vrk_protokoll').values({
          user: this.#store.get('usr'),
          text,
          change: converttoSQLiteDatetime(getlocalDate()),
        }),
      );
      log('Protokoll InsertID ', insertId);
    } catch (error) {
      log('Fehler Protokoll Insert', error);
    }
  }
}
