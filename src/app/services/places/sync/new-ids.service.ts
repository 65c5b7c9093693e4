import { inject, Injectable } from '@angular/core';
import { Subject } from 'rxjs';

import { Store } from '../../../platform/store';
import { DbService } from '../../db/db.service';
import { StorageFullError } from '../../db/full-storage';
import type { Row } from '../../db/schema';
import { type PlaceKind, PLACES } from '../../elements/kinds';
import type { PlaceRow } from '../../elements/rows';
import type { SpezValue } from '../../elements/spez';
import { noteHere } from '../../records/server-notes';
import { ToolsService } from '../../state/tools.service';
import { editedSince } from '../../transfer/upload/edited';
import { type IdPair, serverId } from '../../transfer/upload/id-pairs';
import { ObjectCache } from '../objects';
import { makeWay } from './given-again';
import { PictureFolders } from './picture-folders';
import { type Aftermath, rekey } from './rekey';

/** Records as they were sent. Without any fields defined for the kind there are no values. */
interface SentPlaces {
  readonly kind: PlaceKind;
  readonly rows: readonly PlaceRow[];
  readonly spez?: readonly SpezValue[];
}

/** What the records of one kind are called by now. */
export interface Given {
  readonly kind: PlaceKind;
  readonly pairs: readonly IdPair[];
}

/** Brings the ids of the server to everything on the device that names a record. */
@Injectable({ providedIn: 'root' })
export class NewIds {
  readonly #db = inject(DbService);
  readonly #folders = inject(PictureFolders);
  readonly #objects = inject(ObjectCache);
  readonly #store = inject(Store);
  readonly #tools = inject(ToolsService);

  readonly #given = new Subject<Given>();
  /** For forms that are still open on one of the records, or in one. */
  readonly given = this.#given.asObservable();

  /** Reads what these places are called by then. */
  follow(
    kind: PlaceKind,
    ids: readonly number[],
  ): { readonly ids: readonly number[]; end(): void } {
    const followed = { ids, end: () => watch.unsubscribe() };
    const watch = this.given.subscribe((given) => {
      if (given.kind === kind)
        followed.ids = followed.ids.map((id) => serverId(given.pairs, id) ?? id);
    });
    return followed;
  }

  async take(places: SentPlaces, pairs: readonly IdPair[], how: Aftermath): Promise<void> {
    const given = await this.#bring(places, pairs, how).catch((error) => {
      // what isn't noted only goes up once more
      if (!how.named || !(error instanceof StorageFullError)) throw error;
      return this.#bring(places, pairs, { ...how, named: false });
    });
    for (const each of given) {
      this.#given.next(each);
      await this.#remember(each);
    }
    await this.#folders.checkBilderStruktur();
  }

  #bring(
    { kind, rows, spez }: SentPlaces,
    pairs: readonly IdPair[],
    how: Aftermath,
  ): Promise<readonly Given[]> {
    return this.#db.transaction(async (tx) => {
      const moved = await makeWay(tx, kind, pairs);
      // what counts as sent must not have changed since
      const again = await editedSince(tx, kind, rows, spez);
      for (const id of withoutFloor(kind, rows, pairs)) again.add(id);
      await tx.querybatch(rekey(kind, pairs, how, how.mark === 0 ? again : new Set()));
      const asSent = pairs.filter(({ altID }) => !again.has(altID)).map(({ neuID }) => neuID);
      if (how.named) await noteHere(tx, kind, asSent);
      return [...moved, { kind, pairs }];
    });
  }

  /** What is offered for the next input must not name an id that is gone. */
  async #remember({ kind, pairs }: Given): Promise<void> {
    for (const each of PLACES[kind].remembered) {
      const [key, only] = typeof each === 'string' ? [each] : [each.entry, each.only];
      if (only && this.#store.get(only.entry) !== only.value) continue;
      const id = serverId(pairs, Number(this.#store.get(key)));
      if (id) await this.#store.set(key, String(id));
    }
    if (kind !== 'objekte') return;
    this.#tools.DefaultObjektId.update((id) => serverId(pairs, id) ?? id);
    await this.#objects.getObjekteArray();
  }
}

/** Floors and rooms go up together: the server may have taken a room, but not the floor that it names. */
function withoutFloor(
  kind: PlaceKind,
  rows: readonly PlaceRow[],
  pairs: readonly IdPair[],
): number[] {
  if (kind !== 'raeume') return [];
  const confirmed = new Set(pairs.map(({ altID }) => altID));
  const missing = new Set(
    rows.filter(({ id, online_id }) => !online_id && !confirmed.has(id)).map(({ id }) => id),
  );
  const rooms = rows as readonly Row<'vrk_raumbuch'>[];
  return rooms.filter(({ geschoss }) => missing.has(geschoss)).map(({ id }) => id);
}
