import { inject, Injectable } from '@angular/core';

import type { Row } from '../../db/schema';
import { ELEMENTS, type RecordPictures } from '../../elements/kinds';
import { MetersBeforeUpload } from '../../meters/meters-before-upload.service';
import { defectPictures, faultPictures } from '../../pictures/record-pictures';
import { FAULT, TICKET } from '../../records/defects';
import { EQUIPMENT } from '../../records/equipment';
import { waitingAmong } from '../evaluations/waiting';
import type { IdPair } from '../upload/id-pairs';
import type { UploadResults } from '../upload/upload-results';
import { defectEntry } from './defect-records';
import { measureEntry } from './measure-records';
import { ModulePost } from './module-post.service';
import { checkFaultEntry, meterEntry, type ParentPair } from './module-records';

export interface ModuleTask {
  /** The kinds of their pictures that are due afterwards. */
  readonly bilder?: readonly RecordPictures[];
  /** Without it the upload fails with the names of what stays. */
  readonly results?: UploadResults;
}

/**
 * Sends faults, tickets, defects, measures, meters and equipment. What the server confirms leaves the
 * device with its field values, and its queued pictures are due. Each upload completes with the ids of
 * those that left and fails with a text for the user.
 */
@Injectable({ providedIn: 'root' })
export class ModuleUpload {
  readonly #meters = inject(MetersBeforeUpload);
  readonly #post = inject(ModulePost);

  stohochladen(ids: readonly number[], task?: ModuleTask): Promise<IdPair[]> {
    return this.#faultsUp(ids, { entry: FAULT.entry, bilder: ['stobilder'], ...task });
  }

  /** Faults of a quick check. */
  qcstohochladen(ids: readonly number[], task?: Pick<ModuleTask, 'results'>): Promise<IdPair[]> {
    const { bilder } = ELEMENTS.stoerungen;
    return this.#faultsUp(ids, { entry: checkFaultEntry, bilder, ...task });
  }

  #faultsUp(
    ids: readonly number[],
    task: Required<Pick<ModuleTask, 'bilder'>> & {
      readonly entry: (row: Row<'vrk_stoerung'>) => object;
      readonly results?: UploadResults;
    },
  ): Promise<IdPair[]> {
    return this.#post.send(ids, {
      kind: 'stoerungen',
      list: 'sto',
      copies: faultPictures,
      ...task,
    });
  }

  tickethochladen(ids: readonly number[], task?: ModuleTask): Promise<IdPair[]> {
    return this.#post.send(ids, {
      kind: 'ticket',
      list: 'ticket',
      entry: TICKET.entry,
      bilder: ['ticketbilder'],
      copies: () => 'ticketbilder',
      ...task,
    });
  }

  /** Meters with their readings. They stay on the device while the whole stock is there. */
  energiehochladen(ids: readonly number[], task?: ModuleTask): Promise<IdPair[]> {
    return this.#post.send(ids, {
      kind: 'energie',
      func: 'uploadEnergie',
      list: 'eqs',
      entry: meterEntry,
      settle: (chosen, results) => this.#meters.settle(chosen, results),
      ...task,
      bilder: [],
    });
  }

  /** Equipment stays on the device while its stock or inventories are there. */
  eqhochladen(ids: readonly number[], task?: ModuleTask): Promise<IdPair[]> {
    return this.#post.send(ids, {
      kind: 'equipment',
      func: 'uploadEq',
      list: 'eqs',
      entry: EQUIPMENT.entry,
      bilder: ['eqbilder'],
      ...task,
    });
  }

  /**
   * `parents` is what the server replied to the upload of the evaluations that the defects are of.
   * Without it those of evaluations that the server doesn't know stay.
   */
  mglhochladen(
    ids: readonly number[],
    { parents, ...task }: ModuleTask & { parents?: readonly ParentPair[] } = {},
  ): Promise<IdPair[]> {
    return this.#post.send(ids, {
      kind: 'mangel',
      list: 'mgl',
      entry: (row: Row<'vrk_mangel'>) => defectEntry(row, parents),
      bilder: ['mglbilder', 'zbmglbilder', 'qcmglbilder'],
      copies: defectPictures,
      later: waitingAmong('mangel', ids, parents),
      text: 'GENERAL.ALERTS.upload.defect',
      ...task,
    });
  }

  standardmnhochladen(ids: readonly number[], task?: ModuleTask): Promise<IdPair[]> {
    return this.#mnhochladen(ids, 'stmnbilder', [], task);
  }

  /** Measures of quick checks; `parents` is what the server replied to the upload of those. */
  qcmnhochladen(ids: readonly number[], parents: readonly ParentPair[], task?: ModuleTask) {
    return this.#mnhochladen(ids, 'qcmnbilder', parents, task);
  }

  /** The same for condition assessments. */
  zbmnhochladen(ids: readonly number[], parents: readonly ParentPair[], task?: ModuleTask) {
    return this.#mnhochladen(ids, 'zbmnbilder', parents, task);
  }

  /** The same for service checks with their ratings. */
  qsmnhochladen(ids: readonly number[], parents: readonly ParentPair[], task?: ModuleTask) {
    return this.#mnhochladen(ids, 'mnbilder', parents, task);
  }

  #mnhochladen(
    ids: readonly number[],
    bilder: RecordPictures,
    parents: readonly ParentPair[],
    task?: ModuleTask,
  ): Promise<IdPair[]> {
    return this.#post.send(ids, {
      kind: 'massnahmen',
      func: 'uploadmn',
      list: 'mn',
      entry: (row: Row<'vrk_massnahmen'>) => measureEntry(row, parents),
      later: waitingAmong('massnahmen', ids, parents),
      bilder: [bilder],
      ...task,
    });
  }
}
