import { inject, Injectable } from '@angular/core';

import { DbService } from '../../db/db.service';
import { withIds } from '../../elements/rows';
import { bildertasksfor } from '../../pictures/queue';
import { SharedService } from '../../state/shared.service';
import { ToolsService } from '../../state/tools.service';
import type { IdPair } from '../../transfer/upload/id-pairs';
import { chosen, type ObjectChoice } from './choices';
import { PlaceSender, type Upload } from './sender.service';

/** How one step of a longer upload goes about it. Without it data collection of the objects ends. */
export type UploadStep = Partial<Omit<Upload, 'kind' | 'rows'>>;

/** The records are done with: their photos are due, and their marks go. */
const direct = { tosend: true, mark: 0 } as const;

/**
 * The uploads of objects and of all that lies in them, in the order in which they have to run. Each
 * completes with the ids of what was sent and fails with a text for the user.
 */
@Injectable({ providedIn: 'root' })
export class MasterDataUpload {
  readonly #db = inject(DbService);
  readonly #sender = inject(PlaceSender);
  readonly #shared = inject(SharedService);
  readonly #tools = inject(ToolsService);

  /** The number of steps in the upload of these objects: one for each kind and each photo. */
  async getUploadTasks(ObjekteIds: readonly number[]): Promise<number> {
    this.#shared.setstep(0);
    this.#tools.showbildertasksprogress.set(false);
    const { rows } = await this.#db.query<{ kinds: number }>({
      sql: KINDS_IN_OBJECTS,
      parameters: [JSON.stringify(ObjekteIds)],
    });
    const photos = await bildertasksfor(this.#db, 'objekte', 'objekt_id', ObjekteIds);
    return 1 + rows[0].kinds + photos.length;
  }

  objekthochladen(ObjekteIds: readonly number[], task?: UploadStep): Promise<IdPair[]> {
    this.#shared.setstep(0);
    this.#shared.step = 0;
    return this.#send('objekte', withIds('objekte', ObjekteIds), task);
  }

  gebhochladen(ObjekteIds: readonly number[], task?: UploadStep): Promise<IdPair[]> {
    return this.#send('gebaeude', chosen('gebaeude', { objekte: ObjekteIds }), task);
  }

  /** Every building that the server doesn't know yet, except where data collection sends it. */
  direktgebhochladen(task?: UploadStep): Promise<IdPair[]> {
    return this.#send('gebaeude', chosen('gebaeude', 'changed'), task);
  }

  raumbuchhochladen(choice: ObjectChoice, task?: UploadStep): Promise<IdPair[]> {
    return this.#send('raeume', chosen('raeume', choice), task);
  }

  /** Floors and rooms. */
  direktraumbuchhochladen(raumids: readonly number[], task?: UploadStep): Promise<IdPair[]> {
    return this.#send('raeume', withIds('raeume', raumids), { ...direct, ...task });
  }

  anlagenhochladen(choice: ObjectChoice, task?: UploadStep): Promise<IdPair[]> {
    return this.#send('anlagen', chosen('anlagen', choice), task);
  }

  direktanlagenhochladen(anlagenids: readonly number[], task?: UploadStep): Promise<IdPair[]> {
    return this.#send('anlagen', withIds('anlagen', anlagenids), { ...direct, ...task });
  }

  bauteilehochladen(choice: ObjectChoice, task?: UploadStep): Promise<IdPair[]> {
    return this.#send('teile', chosen('teile', choice), task);
  }

  async direktbauteilehochladen(
    bauteileids: readonly number[],
    task?: UploadStep,
  ): Promise<IdPair[]> {
    return bauteileids.length
      ? this.#send('teile', withIds('teile', bauteileids), { ...direct, ...task })
      : [];
  }

  #send(kind: Upload['kind'], rows: Upload['rows'], task?: UploadStep): Promise<IdPair[]> {
    return this.#sender.send({ tosend: true, ...task, kind, rows });
  }
}

const KINDS_IN_OBJECTS = `WITH chosen AS (SELECT value FROM json_each(?)) SELECT ${[
  ...['vrk_raumbuch_gebaeude', 'vrk_raumbuch', 'vrk_anlagen', 'vrk_mangel'],
  'vrk_anlagen_teile JOIN vrk_anlagen A ON A.id = anlage_id',
]
  .map((table) => `EXISTS (SELECT 1 FROM ${table} WHERE objekt_id IN chosen)`)
  .join(' + ')} AS kinds`;
