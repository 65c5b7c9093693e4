import { inject, Injectable } from '@angular/core';

import type { Choice } from '../../services/lists/search';
import type { Params } from '../../services/server/address';
import { Server } from '../../services/server/call';
import { Requests } from '../../services/server/request';
import { type KeyMove, moveForm } from './key-move';
import {
  AUSGABE,
  choicesIn,
  type Key,
  type KeyHolder,
  keyIn,
  type KeyKind,
  type KeyLists,
  type KeyReply,
  type KeySource,
  type People,
  peopleIn,
  type PeopleReply,
  sourceIn,
  type SourceReply,
} from './keys';

export type KeyFilter = Params & {
  readonly istausgabe: number;
  readonly filter_objekt_id: number;
  readonly filter_schliessung_id: number;
  readonly filter_name: string;
  /** 1 for keys, 0 for bundles. */
  readonly istschluessel: number;
};

/** Somebody from outside who is to have keys. */
export interface NewHolder {
  readonly nutzername: string;
  readonly name: string;
  readonly vorname: string;
  readonly email: string;
}

interface StartReply extends PeopleReply {
  readonly objekte: readonly { readonly id: number | string; readonly kurzname: string }[];
  readonly statusliste: PeopleReply['arUser'];
}

type FoundReply = { readonly [kind in KeyKind]?: readonly KeyReply[] | null };
type Closure = Record<'id' | 'text' | 'besch', string>;

/** What can be given out lies in the deposit; what can come back was issued, defective, lost or blocked. */
const wanted = (istausgabe: number) => (istausgabe === AUSGABE ? '1' : '2,3,4,7');

/** Keys are on the server only. */
@Injectable({ providedIn: 'root' })
export class KeyCalls {
  readonly #requests = inject(Requests);
  readonly #server = inject(Server);

  async getScObjekte(): Promise<KeyLists> {
    const reply = await this.#server.call<StartReply>(
      'getScObjekte',
      {},
      { lists: ['objekte', 'statusliste', 'arUser'], mayLack: ['arUserExtern'] },
    );
    const objekte = reply.objekte.map(({ id, kurzname }) => ({ id: Number(id), name: kurzname }));
    return { objekte, statusliste: choicesIn(reply.statusliste), ...peopleIn(reply) };
  }

  /** The locking systems of an object, with what is known about them. */
  async getSchliessungen(objekt_id: number): Promise<Choice[]> {
    const reply = await this.#server.call<readonly Closure[]>(
      'getSchliessungen',
      { objekt_id },
      { isList: true },
    );
    return reply.map(({ id, text, besch }) => ({
      id: Number(id),
      name: [text, besch].filter(Boolean).join(', '),
    }));
  }

  async getSchluessel(filter: KeyFilter): Promise<Key[]> {
    const kind = filter.istschluessel ? 'schluessel' : 'bund';
    const params = {
      objekt: filter.filter_objekt_id,
      schliessung: filter.filter_schliessung_id,
      bund_status: wanted(filter.istausgabe),
      bezeichnung: filter.filter_name,
    };
    const reply = await this.#server.call<FoundReply>('getSchluessel', params, { mayLack: [kind] });
    return (reply[kind] ?? []).map((key) => keyIn(key, kind));
  }

  /** Without `keys` nobody knows the code; an empty list says that there is nothing to do. */
  async searchSchluessel(
    barcode: string,
    table: KeyKind,
    istausgabe: number,
  ): Promise<{ keys?: Key[]; objekt: number }> {
    const reply = await this.#server.call<FoundReply & { objekt?: number | string }>(
      'searchSchluessel',
      { barcode, table, bund_status: wanted(istausgabe) },
      { tested: true },
    );
    const keys = reply[table]?.map((key) => keyIn(key, table));
    return { keys, objekt: Number(reply.objekt) || 0 };
  }

  async getRueckgabeQuelle({ id, kind }: Key): Promise<KeySource[]> {
    const reply = await this.#server.call<readonly SourceReply[]>(
      `getRueckgabeQuelleZum${kind === 'bund' ? 'Bund' : 'Schluessel'}`,
      { id, update: id },
      { tested: true, isList: true },
    );
    return reply.map(sourceIn);
  }

  /** What comes twice is issued twice. */
  async save(key: Key, move: KeyMove): Promise<void> {
    await this.#server.call(
      move.istausgabe === AUSGABE ? 'saveAusgabe' : 'saveRueckgabe',
      {},
      { body: moveForm(key, move), tested: true, accepts: 'empty', mayDecline: true },
    );
  }

  async addNutzer(formdata: NewHolder): Promise<{ people: People; holder: KeyHolder }> {
    const reply = await this.#server.call<PeopleReply & { nutzerid: number | string }>(
      'addNutzer',
      {},
      { body: { formdata }, lists: ['arUser', 'arUserExtern'], mayDecline: true },
    );
    if (!Number(reply.nutzerid)) throw this.#requests.failure('incomplete');
    const name = `${formdata.name} ${formdata.vorname}`;
    return { people: peopleIn(reply), holder: { id: `x_${reply.nutzerid}`, name } };
  }
}
