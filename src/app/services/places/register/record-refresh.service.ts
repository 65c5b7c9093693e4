import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { Entries } from '../../../platform/sqlite/records';
import { DbService } from '../../db/db.service';
import { qb } from '../../db/statements';
import { PLACES } from '../../elements/kinds';
import { addNotes, removeNotes } from '../../elements/notes';
import { log } from '../../log';
import { OverlaysService } from '../../screen/overlays.service';
import { isUnreached, Server, ServerError } from '../../server/call';
import { holdsWork, listsOfParts, replaceRecord } from './refresh-data';

/**
 * - `free`: the record can be edited
 * - `inUse`: somebody else is editing it
 * - `gone`: the server no longer has it
 * - `archived`: it has it, but no list shows it any more
 * - `offline`: there is no answer, and the device's own copy is all there is
 * - `failed`: the same, and the user was told why
 */
export type Refreshed = 'free' | 'inUse' | 'gone' | 'archived' | 'offline' | 'failed';

/** A form that was opened before the server has answered. */
export interface WaitingForm {
  isOpen(): boolean;
  /** What it shows may still change. */
  untouched(): boolean;
  /** The record was stored anew. */
  renew(state: Refreshed): Promise<unknown>;
  /** The record stays as it was, and so does what was entered. */
  keep(state: Refreshed): void;
}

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

/** Nobody waits longer for a record that is on the device … */
const PATIENCE = 2000;
/** … but its form can still take over what comes until then. */
const PATIENCE_BEHIND = 20_000;

/** Brings a stored record up to date when its form opens. */
@Injectable({ providedIn: 'root' })
export class RecordRefresh {
  readonly #db = inject(DbService);
  readonly #overlays = inject(OverlaysService);
  readonly #server = inject(Server);
  readonly #translate = inject(TranslateService);

  #last = new AbortController();
  /** The last request had no answer, or has none yet: where a network leads nowhere, nobody waits again. */
  #silent = false;

  /**
   * Covers the screen and tells the user when the record is gone or can't be had. An installation comes
   * with its components. Work that the server hasn't got is never replaced. Where the answer is late, a
   * `form` that the result is given to takes it over, if it can.
   */
  async refresh(
    kind: Kind,
    id: number,
  ): Promise<{ state: Refreshed; late?: (form: WaitingForm) => Promise<void> }> {
    this.#overlays.dowait();
    try {
      if (await holdsWork(this.#db, kind, id)) return { state: 'free' };
      this.#overlays.setwait(this.#translate.instant(CALLS[kind].asking));
      const patience = this.#silent ? 0 : PATIENCE;
      const answer = this.#ask(kind, id);
      const reply = await Promise.race([answer, after(patience)]);
      if (!reply) {
        await this.#noteOld(kind, id);
        return { state: 'offline', late: (form) => this.#follow(kind, id, answer, form) };
      }
      this.#overlays.setwait(this.#translate.instant(CALLS[kind].storing));
      const { state, stored } = await this.#take(kind, id, reply);
      if (!stored) return { state: 'free' };
      if (state === 'gone' || state === 'archived')
        await this.#tell('info', this.#translate.instant(`REGISTER.${state}`));
      return { state };
    } catch (error) {
      await this.#noteOld(kind, id);
      return { state: await this.#failed(kind, error) };
    } finally {
      this.#overlays.stopwait();
    }
  }

  async #ask(kind: Kind, id: number): Promise<Reply> {
    this.#last.abort();
    this.#last = new AbortController();
    this.#silent = true;
    const { signal } = this.#last;
    try {
      const lists = { lists: [kind], mayLack: listsOfParts(kind) };
      const options = { body: { data: [id] }, tested: true, patience: PATIENCE_BEHIND, signal };
      const { func } = CALLS[kind];
      const reply = await this.#server.call<Reply>(func, {}, { ...options, ...lists });
      this.#silent = false;
      return reply;
    } catch (error) {
      if (!isUnreached(error)) this.#silent = false;
      throw error;
    }
  }

  /** The form is open by now, and its user may have begun to work. */
  async #follow(kind: Kind, id: number, answer: Promise<Reply>, form: WaitingForm): Promise<void> {
    try {
      const reply = await answer;
      if (!form.untouched()) return form.keep(stateIn(kind, id, reply));
      // from here on nobody can type
      this.#overlays.dowait();
      try {
        const { state, stored } = await this.#take(kind, id, reply);
        await (stored ? form.renew(state) : form.keep(state));
      } finally {
        this.#overlays.stopwait();
      }
    } catch (error) {
      if (form.isOpen()) form.keep(await this.#failed(kind, error));
    }
  }

  /** Makes the record what it is on the server, unless the device holds work on it by now. */
  async #take(
    kind: Kind,
    id: number,
    reply: Reply,
  ): Promise<{ state: Refreshed; stored: boolean }> {
    const stored = await this.#db.transaction(async (tx) => {
      const busy = await holdsWork(tx, kind, id);
      if (!busy) await replaceRecord(tx, kind, id, reply);
      await tx.query((busy ? addNotes : removeNotes)('notLocked', kind, [id]));
      return !busy;
    });
    // an archived one stays for what refers to it, but no list would show what is changed in it
    const archived = await this.#archived(kind, id);
    return { state: archived ? 'archived' : stateIn(kind, id, reply), stored };
  }

  async #archived(kind: Kind, id: number): Promise<boolean> {
    const records = qb.selectFrom(PLACES[kind].table as 'vrk_anlagen').select('archiviert');
    return (await this.#db.query(records.where('id', '=', id))).rows.at(0)?.archiviert === 1;
  }

  /** What is changed in it now may be old. */
  async #noteOld(kind: Kind, id: number): Promise<void> {
    const note = this.#db.query(addNotes('notLocked', kind, [id]));
    await note.catch((error) => log('notLocked', error));
  }

  /** That only the connection is missing, the form says itself. */
  async #failed(kind: Kind, error: unknown): Promise<Refreshed> {
    const { func, failed } = CALLS[kind];
    log(func, error);
    if (isUnreached(error)) return 'offline';
    const reason = error instanceof ServerError ? `<br>${error.message}` : '';
    await this.#tell('check', `${this.#translate.instant(failed)}${reason}`);
    return 'failed';
  }

  async #tell(header: 'check' | 'info', text: string): Promise<void> {
    await this.#overlays.presentAlert(text, this.#translate.instant(`GENERAL.ALERTS.${header}`));
  }
}

function stateIn(kind: Kind, id: number, reply: Reply): Refreshed {
  const record = reply[kind].find((each) => Number(each['id']) === id);
  if (!record) return 'gone';
  return Number(record['in_bearbeitung']) === 1 ? 'inUse' : 'free';
}

function after(ms: number): Promise<undefined> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
