import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { Store } from '../../../platform/store';
import { DbService } from '../../db/db.service';
import { PLACES } from '../../elements/kinds';
import { addNotes } from '../../elements/notes';
import { escapeText } from '../../formats/text';
import { bildertasksfor } from '../../pictures/queue';
import { OverlaysService } from '../../screen/overlays.service';
import { ModuleUpload } from '../../transfer/modules/module-upload.service';
import type { Load } from '../../transfer/upload/freight';
import type { IdPair } from '../../transfer/upload/id-pairs';
import { isAnswer } from '../../transfer/upload/record-post.service';
import type { UploadResults } from '../../transfer/upload/upload-results';
import { UploadRoad } from '../../transfer/upload/upload-road.service';
import { NewIds } from '../sync/new-ids.service';
import { PlaceSender, type UploadWay } from '../sync/sender.service';
import { markInstallationsAgain } from './components-underway';
import { belongings, idsOfRows, placesAlong, takenAlong } from './taken-along';
import { type Chosen, chosenRecords, newFloors, unmarked } from './upload-data';

type Kind = 'anlagen' | 'raeume';

const KINDS = {
  anlagen: {
    one: 'ANLAGEN.message11',
    several: 'ANLAGEN.message12',
    text: 'ANLAGEN.message13',
  },
  raeume: {
    one: 'RAEUME.message8',
    several: 'RAEUME.message7',
    text: 'RAEUME.message9',
  },
} as const;

/** Nobody works on them any more: otherwise they would count as changed for ever. */
const done = { mark: 0 } as const;

/** What the next new room would start with. */
const DEFAULTS = ['default_objekt_id', 'default_gebaeude_id', 'default_etage_id', 'default_kat_id'];

/** Sends what was changed in a register, with the faults and defects that were recorded on it. */
@Injectable({ providedIn: 'root' })
export class RecordUpload {
  readonly #db = inject(DbService);
  readonly #modules = inject(ModuleUpload);
  readonly #newIds = inject(NewIds);
  readonly #overlays = inject(OverlaysService);
  readonly #road = inject(UploadRoad);
  readonly #store = inject(Store);
  readonly #translate = inject(TranslateService);
  readonly #upload = inject(PlaceSender);

  /** The whole upload button. Completes when it is over, however it ended: read the list anew then. */
  async upload(kind: Kind, ticked: readonly number[]): Promise<void> {
    const chosen = await chosenRecords(this.#db, kind, ticked);
    const waiting = this.#waiting(chosen.map(({ newObject }) => newObject));
    const records = chosen.filter(({ newObject }) => newObject === null);
    if (!records.length) {
      const attention = this.#translate.instant('GENERAL.ALERTS.attention');
      if (waiting) await this.#overlays.presentAlert(waiting, attention);
      return;
    }
    const floors = kind === 'raeume' ? await newFloors(this.#db) : [];
    const count = records.length;
    const { one, several, text } = KINDS[kind];
    const question = this.#translate.instant(count === 1 ? one : several, { count });
    const names = joined(floors.map(({ bezeichnung }) => bezeichnung));
    const further = names && this.#translate.instant('REGISTER.newfloors', { names });
    // those that the server turns out to have get its ids before they go up
    const followed = [records, floors].map((rows) => this.#newIds.follow(kind, idsOfRows(rows)));
    const now = () => Promise.all(followed.map((each) => chosenRecords(this.#db, kind, each.ids)));
    await this.#road
      .go({
        question: [waiting, question, further].filter(Boolean).join('<br><br>'),
        sends: async () => takenAlong(this.#db, kind, (await now()).flat()),
        text,
        lock: kind,
        load: async () => {
          const [chosen, newFloors] = await now();
          return this.#load(kind, chosen, newFloors);
        },
      })
      .finally(() => followed.forEach((each) => each.end()));
  }

  /** The names of objects that have to go up first. */
  #waiting(objects: readonly (string | null)[]): string {
    const names = joined(objects.filter((name) => name !== null));
    return names && this.#translate.instant('REGISTER.objectfirst', { names });
  }

  async #load(kind: Kind, records: readonly Chosen[], floors: readonly Chosen[]): Promise<Load> {
    const db = this.#db;
    const { parts, found } = await belongings(db, kind, records);
    const own = idsOfRows([...records, ...floors]);
    // a new room goes up with its installation, and is in no list afterwards
    const places = await placesAlong(db, kind, [...records, ...floors], parts);
    const pictures = await Promise.all(
      Array.from(places, ([place, ids]) =>
        PLACES[place].bilder.map((each) => bildertasksfor(db, each, 'lokalid', [...ids])),
      ).flat(),
    );
    return {
      pictures: [...pictures.flat(), ...found.bilderIds],
      records: async ({ results }) => {
        const way = { results, goesOn: true };
        const pairs = await (kind === 'anlagen'
          ? this.#installations(own, idsOfRows(parts), way)
          : this.#rooms(own, way));
        const listed = new Set(idsOfRows(records));
        const sent = pairs.filter(({ altID }) => listed.has(altID));
        // new floors are in no list: nobody has ticked them
        const free = await unmarked(db, kind, serverIds(sent));
        return { free, count: free.length };
      },
      further: async (trip) => {
        await this.#modules.send('stoerungen', found.stoids, trip).catch((error) => {
          // the server's trouble with them doesn't concern the defects
          if (!isAnswer(error)) throw error;
          trip.results.failed(error);
        });
        await this.#modules.send('mangel', found.mglids, trip);
      },
    };
  }

  async #rooms(ids: readonly number[], way: UploadWay): Promise<IdPair[]> {
    for (const key of DEFAULTS) await this.#store.set(key, '0');
    await this.#upload.send('gebaeude', 'changed', way);
    return this.#upload.send('raeume', ids, { ...way, ...done });
  }

  async #installations(
    ids: readonly number[],
    parts: readonly number[],
    given: UploadWay & { readonly results: UploadResults },
  ): Promise<IdPair[]> {
    const way = { ...given, ...done };
    await this.#db.query(addNotes('underway', 'teile', parts));
    try {
      const pairs = await this.#upload.send('anlagen', ids, way);
      // without any, nobody has to wait for a connection
      if (parts.length)
        await this.#upload.send('teile', parts, way).catch((error) => way.results.failed(error));
      return pairs;
    } finally {
      await this.#db.querybatch(markInstallationsAgain);
    }
  }
}

function serverIds(pairs: readonly IdPair[]): number[] {
  return pairs.map(({ neuID }) => neuID);
}

function joined(names: readonly string[]): string {
  return [...new Set(names)].map(escapeText).join(', ');
}
