import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { Entries } from '../../../platform/sqlite/records';
import { DbService } from '../../db/db.service';
import { qb } from '../../db/statements';
import { PLACES } from '../../elements/kinds';
import { addNotes, removeNotes } from '../../elements/notes';
import { log } from '../../log';
import { OverlaysService } from '../../screen/overlays.service';
import { Server, ServerError } from '../../server/call';
import { holdsWork, listsOfParts, replaceRecord } from './refresh-data';

/**
 * - `free`: the record can be edited
 * - `inUse`: somebody else is editing it
 * - `gone`: the server no longer has it, and neither has the device
 * - `failed`: the device's own copy is all there is
 */
export type Refreshed = 'free' | 'inUse' | 'gone' | 'failed';

type Kind = 'anlagen' | 'raeume';
type Reply = Record<string, readonly Entries[]>;

const CALLS: Record<Kind, { func: string; asking: string; storing: string; failed: string }> = {
  anlagen: {
    func: 'loadAnlageData',
    asking: 'ANLAGEN.message5',
    storing: 'ANLAGEN.message6',
    failed: 'ANLAGEN.check',
  },
  raeume: {
    func: 'loadRaeumeData',
    asking: 'GENERAL.ALERTS.doquery',
    storing: 'RAEUME.message5',
    failed: 'RAEUME.check',
  },
};

/** The copy on the device is good enough to go on with, so nobody has to wait long … */
const PATIENCE = 20_000;
/** … and not again for each record where a network is there, but leads nowhere. */
const AFTER_SILENCE = 5000;

/** Brings a stored record up to date before its form opens. */
@Injectable({ providedIn: 'root' })
export class RecordRefresh {
  readonly #db = inject(DbService);
  readonly #overlays = inject(OverlaysService);
  readonly #server = inject(Server);
  readonly #translate = inject(TranslateService);

  #patience = PATIENCE;

  /**
   * Covers the screen and tells the user when the record is gone or can't be had. A component comes
   * with its whole installation. Work that the server hasn't got is never replaced.
   */
  async refresh(kind: Kind | 'teile', id: number): Promise<Refreshed> {
    if (kind !== 'teile') return this.#ask(kind, id);
    const installation = await this.#installationOf(id);
    const state = installation ? await this.#ask('anlagen', installation) : 'gone';
    if (state === 'gone' || (await this.#installationOf(id))) return state;
    return this.#gone();
  }

  async #ask(kind: Kind, id: number): Promise<Refreshed> {
    const { func, asking, storing, failed } = CALLS[kind];
    this.#overlays.dowait();
    try {
      if (await holdsWork(this.#db, kind, id)) return 'free';
      this.#overlays.setwait(this.#translate.instant(asking));
      const lists = { lists: [kind], mayLack: listsOfParts(kind) };
      const options = { body: { data: [id] }, tested: true, patience: this.#patience, ...lists };
      const reply = await this.#server.call<Reply>(func, {}, options);
      this.#patience = PATIENCE;
      this.#overlays.setwait(this.#translate.instant(storing));
      await this.#db.transaction(async (tx) => {
        await replaceRecord(tx, kind, id, reply);
        await tx.query(removeNotes('notLocked', kind, [id]));
      });
      const record = reply[kind].find((each) => Number(each['id']) === id);
      // an archived one stays for what refers to it, but no list would show what is changed in it
      if (!record || (await this.#archived(kind, id))) return await this.#gone();
      return Number(record['in_bearbeitung']) === 1 ? 'inUse' : 'free';
    } catch (error) {
      log(func, error);
      if (error instanceof ServerError && error.kind === 'stalled') this.#patience = AFTER_SILENCE;
      // what is changed in it now may be old
      const old = this.#db.query(addNotes('notLocked', kind, [id]));
      await old.catch((failure) => log('notLocked', failure));
      await this.#tell(this.#translate.instant(failed), error);
      return 'failed';
    } finally {
      this.#overlays.stopwait();
    }
  }

  async #archived(kind: Kind, id: number): Promise<boolean> {
    const records = qb.selectFrom(PLACES[kind].table as 'vrk_anlagen').select('archiviert');
    return (await this.#db.query(records.where('id', '=', id))).rows.at(0)?.archiviert === 1;
  }

  async #installationOf(component: number): Promise<number> {
    const parts = qb.selectFrom('vrk_anlagen_teile').select('anlage_id');
    return (await this.#db.query(parts.where('id', '=', component))).rows.at(0)?.anlage_id ?? 0;
  }

  async #gone(): Promise<Refreshed> {
    await this.#tell(this.#translate.instant('REGISTER.gone'));
    return 'gone';
  }

  /** That there is no connection says the text itself. */
  async #tell(text: string, error?: unknown): Promise<void> {
    const answered = error instanceof ServerError && !['offline', 'stalled'].includes(error.kind);
    await this.#overlays.presentAlert(
      answered ? `${text}<br>${error.message}` : text,
      this.#translate.instant('GENERAL.ALERTS.check'),
    );
  }
}
