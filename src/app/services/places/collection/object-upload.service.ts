import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { Store } from '../../../platform/store';
import { DbService } from '../../db/db.service';
import type { PlaceKind } from '../../elements/kinds';
import { log } from '../../log';
import { bildertasks, bildertasksfor } from '../../pictures/queue';
import { Protokoll } from '../../protokoll';
import { Locks } from '../../server/locks';
import { SharedService } from '../../state/shared.service';
import { ToolsService } from '../../state/tools.service';
import { ModuleUpload } from '../../transfer/modules/module-upload.service';
import type { Load, Trip } from '../../transfer/upload/freight';
import type { IdPair } from '../../transfer/upload/id-pairs';
import { UploadRoad } from '../../transfer/upload/upload-road.service';
import { ObjectCache } from '../objects';
import { ChangeMarks } from '../register/change-marks.service';
import { unmarked } from '../register/upload-data';
import { ObjectLocks } from '../sync/object-locks.service';
import { PlaceSender } from '../sync/sender.service';
import { rememberObject } from './last-choice';
import { defectsIn, endEditing, getUploadTasks, sentWith } from './object-data';

/** Sends an object that is out for data collection, with all that lies in it, and gives it back. */
@Injectable({ providedIn: 'root' })
export class ObjectUpload {
  readonly #locks = inject(Locks);
  readonly #changes = inject(ChangeMarks);
  readonly #db = inject(DbService);
  readonly #objectLocks = inject(ObjectLocks);
  readonly #modules = inject(ModuleUpload);
  readonly #objects = inject(ObjectCache);
  readonly #protokoll = inject(Protokoll);
  readonly #road = inject(UploadRoad);
  readonly #shared = inject(SharedService);
  readonly #store = inject(Store);
  readonly #tools = inject(ToolsService);
  readonly #translate = inject(TranslateService);
  readonly #upload = inject(PlaceSender);

  /**
   * Completes when it is over, however it ended, with the id that the object has by then: read the
   * list anew.
   */
  async upload(id: number): Promise<number> {
    let known = id;
    await this.#road.go({
      text: 'GENERAL.ALERTS.upload.objects',
      lock: 'objekt',
      sends: () => sentWith(this.#db, id),
      incomplete: this.#translate.instant('DA.OBJECTS.incomplete'),
      load: () => this.#load(id, (neuID) => (known = neuID)),
      done: (ids) => this.#done(ids),
    });
    return known;
  }

  async #load(id: number, renamed: (neuID: number) => void): Promise<Load> {
    await rememberObject(this.#store, this.#tools, 0);
    const own = await bildertasksfor(this.#db, 'objekte', 'objekt_id', [id]);
    // those that earlier uploads left behind go along
    const pictures = [...new Set([...own, ...(await bildertasks(this.#db, 'objekte'))])];
    return {
      pictures,
      tasks: (await getUploadTasks(this.#db, id)) + pictures.length,
      records: async (trip) => {
        const { results } = trip;
        const [object] = await this.#upload.send('objekte', [id], { results });
        if (!object && results.stays('objekte', id)) return { count: 0, free: [] };
        if (!object) throw new Error(this.#translate.instant('REGISTER.norecord'));
        renamed(object.neuID);
        await this.#objectLocks.lock([object.neuID]).catch((error) => log('objekt', error));
        await this.#below(object.neuID, trip);
        return { count: 1, free: [object.neuID] };
      },
    };
  }

  /** Each kind before those that lie in it. */
  async #below(objekt_id: number, { results, release }: Trip): Promise<void> {
    let step = 0;
    const send = async (kind: PlaceKind) => {
      const pairs = await this.#upload.send(kind, { objekte: [objekt_id] }, { results, mark: 0 });
      if (pairs.length) this.#shared.setstep(++step);
      return pairs;
    };
    await send('gebaeude');
    const rooms = await send('raeume');
    const plant = await send('anlagen');
    await send('teile');
    // changed in a register, before the object was taken out or meanwhile
    await this.#releaseMarked('raeume', rooms, release);
    await this.#releaseMarked('anlagen', plant, release);
    await this.#modules.send('mangel', await defectsIn(this.#db, objekt_id), { results, release });
  }

  async #releaseMarked(
    kind: 'raeume' | 'anlagen',
    pairs: readonly IdPair[],
    release: Trip['release'],
  ): Promise<void> {
    const ids = pairs.map(({ neuID }) => neuID);
    const held = await this.#locks.held(kind, await unmarked(this.#db, kind, ids));
    if (held.size) await release(kind, [...held]);
  }

  async #done(ids: readonly number[]): Promise<void> {
    await endEditing(this.#db, ids);
    void this.#changes.lock();
    await this.#objects.getObjekteArray();
    await this.#protokoll.log(`Die Objekte Ids ${ids.join()} wurden hochgeladen`);
  }
}
