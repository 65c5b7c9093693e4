import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../db/db.service';
import { OverlaysService } from '../../screen/overlays.service';
import { type CallOptions, Server } from '../../server/call';
import { Requests } from '../../server/request';
import { StrayComponents } from '../stray-components';
import {
  placesIn,
  type PlacesReply,
  type PlacesThere,
  replacePlaces,
  type ValuesReply,
} from './object-info-rows';

export type Waiting = Pick<CallOptions, 'patience' | 'signal' | 'tested'>;

/** Brings objects up to date for data collection. */
@Injectable({ providedIn: 'root' })
export class ObjectInfo {
  readonly #db = inject(DbService);
  readonly #overlays = inject(OverlaysService);
  readonly #requests = inject(Requests);
  readonly #server = inject(Server);
  readonly #strays = inject(StrayComponents);
  readonly #translate = inject(TranslateService);

  /**
   * Replaces buildings, rooms, installations and components of the objects, with their field values,
   * by those of the server: all of it or, with a failure to show, nothing. The open wait overlay
   * tells how far it is.
   */
  async objekinfotherunterladen(ids: readonly number[]): Promise<void> {
    const places = await this.places(ids);
    const values = await this.#values(ids).catch((error: Error) => {
      const text = this.#translate.instant('HELPERS.SPECIFICATIONS.errordownload');
      throw new Error(`${text}: ${error.message}`, { cause: error });
    });
    const tell = (advance: number, name: string) =>
      this.#tell('HOME.ACCOUNT.downloadprogress', {
        advance,
        typ: this.#translate.instant(name),
        total: 3,
      });
    await this.#db.transaction((tx) =>
      this.#strays.watch(tx, () => replacePlaces(tx, ids, { ...places, ...values }, tell)),
    );
  }

  /** What the server has in the objects. */
  places(ids: readonly number[], how: Waiting = {}): Promise<PlacesReply> {
    // the server's name of the call lacks a letter
    return this.#download<PlacesReply>(
      'objekinfoherunterladen',
      { ...how, body: { data1: ids }, noConnection: true },
      ['raum', 'geb', 'anlagen', 'teile'],
    );
  }

  /** The same with the values of their fields, to be compared with what is here. */
  async all(ids: readonly number[], how?: Waiting): Promise<readonly PlacesThere[]> {
    return placesIn({ ...(await this.places(ids, how)), ...(await this.#values(ids, how)) });
  }

  #values(ids: readonly number[], how: Waiting = {}): Promise<ValuesReply> {
    return this.#download<ValuesReply>('getSpezDA', { ...how, body: { ids }, tested: true }, [
      'spezb',
      'spezr',
      'speza',
    ]);
  }

  /** An empty list may be missing; a reply with none of them isn't the server's word on an object. */
  async #download<Reply>(
    func: string,
    options: CallOptions,
    lists: readonly (keyof Reply & string)[],
  ): Promise<Reply> {
    const reply = await this.#server.call<Reply>(func, {}, { ...options, mayLack: lists });
    if (lists.some((list) => Array.isArray(reply[list]))) return reply;
    throw this.#requests.failure('incomplete');
  }

  #tell(key: string, values: object): void {
    this.#overlays.setwait(this.#translate.instant(key, values));
  }
}
