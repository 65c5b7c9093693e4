import { Injectable } from '@angular/core';
import { type Observable, Subject } from 'rxjs';

import { log } from '../tools/log';

/** What pages that are open at the same time tell each other. */
export type Topic =
  | 'zb:refreshZBListe'
  | 'zb:getitemList'
  | 'zb:closeMenu'
  | 'zb:getElement'
  | 'zb:selectItem'
  | 'zb:addItem'
  | 'zb:updateMgl'
  | 'qs:getCatlist'
  | 'qs:updateMn'
  | 'qs:refreshQSListe'
  | 'qc:updateSto'
  | 'qs:closeMenu'
  | 'qs:selectKat'
  | 'rb:getitemList'
  | 'rb:closeMenu'
  | 'rb:selectItem'
  | 'rb:addItem'
  | 'rb:exchangeItem'
  | 'tb:getitemList'
  | 'tb:closeMenu'
  | 'tb:selectItem'
  | 'tb:addItem'
  | 'disablesearchbar';

/**
 * One channel for each topic, without memory. A page that listens creates the topic and terminates
 * it when it leaves; creating it again cuts off whoever listened before.
 */
@Injectable({ providedIn: 'root' })
export class EventsService {
  readonly #channels = new Map<Topic, Subject<unknown>>();

  createEvent<T>(topic: Topic): Observable<T> {
    log('createEvent', topic);
    const channel = new Subject<T>();
    this.#channels.set(topic, channel as Subject<unknown>);
    return channel.asObservable();
  }

  /** Listeners have reacted to an update before this returns; without any, nothing happens. */
  setEvent(topic: Topic, kind: 'terminate' | 'update', data: unknown = {}): void {
    log('setEvent', `${topic} ${kind}`);
    if (kind === 'update') this.#channels.get(topic)?.next(data);
    else this.#channels.delete(topic);
  }
}
