import { inject, Injectable } from '@angular/core';

import { Store } from '../../platform/store';
import { log } from '../tools/log';
import { Server } from './call';

const KEY = 'objekte_gesperrt';

/** The kinds of records that the server lets one user edit at a time. */
export type LockKind =
  | 'objekt'
  | 'akt'
  | 'qs'
  | 'qc'
  | 'zb'
  | 'mgl'
  | 'sto'
  | 'ticket'
  | 'mn'
  | 'eq'
  | 'energie'
  | 'inventur'
  | 'anlagen'
  | 'raeume';

@Injectable({ providedIn: 'root' })
export class Locks {
  readonly #server = inject(Server);
  readonly #store = inject(Store);

  /** Objects that the server may keep from others for this device, by server ids. */
  objects(): number[] {
    return JSON.parse(this.#store.get(KEY) || '[]') as number[];
  }

  /** 1 locks records after their download, 0 releases them after their upload, by server ids. */
  async IdsSperren(typ: LockKind, ids: readonly number[], action: 0 | 1): Promise<void> {
    // the server has two names for activities
    const kind = typ === 'akt' && !action ? 'tk' : typ;
    const body = { data1: ids };
    // also before the end of a lock: no answer may come
    if (typ === 'objekt') await this.#remember([...this.objects(), ...ids]);
    await this.#server.call(
      action ? 'blockMstIds' : 'setAppNull',
      { typ: kind },
      { body, noConnection: true, accepts: 'empty' },
    );
    if (typ === 'objekt' && !action)
      await this.#remember(this.objects().filter((id) => !ids.includes(id)));
  }

  /** Those of the records that somebody else holds. */
  async checkSperrung(typ: LockKind, ids: readonly number[]): Promise<number[]> {
    const body = { data1: ids };
    const options = { body, noConnection: true, isList: true };
    const held = await this.#server.call<(number | string)[]>('checkSperrung', { typ }, options);
    return held.map(Number);
  }

  /** Where nothing can be stored it lasts as long as the app. */
  async #remember(ids: readonly number[]): Promise<void> {
    const text = JSON.stringify([...new Set(ids)]);
    await this.#store.set(KEY, text).catch((error) => log(KEY, error));
  }
}
