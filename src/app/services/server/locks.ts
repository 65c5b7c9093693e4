import { inject, Injectable } from '@angular/core';

import { Server } from './call';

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

  /** 1 locks records after their download, 0 releases them after their upload, by server ids. */
  async IdsSperren(typ: LockKind, ids: readonly number[], action: 0 | 1): Promise<void> {
    // the server has two names for activities
    const kind = typ === 'akt' && !action ? 'tk' : typ;
    const body = { data1: ids };
    await this.#server.call(
      action ? 'blockMstIds' : 'setAppNull',
      { typ: kind },
      { body, noConnection: true, accepts: 'empty' },
    );
  }

  /** Those of the records that somebody else holds. */
  async checkSperrung(typ: LockKind, ids: readonly number[]): Promise<number[]> {
    const body = { data1: ids };
    const options = { body, noConnection: true, isList: true };
    const held = await this.#server.call<(number | string)[]>('checkSperrung', { typ }, options);
    return held.map(Number);
  }
}
