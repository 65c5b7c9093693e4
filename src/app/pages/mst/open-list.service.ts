import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';

import { PLACES } from '../../services/elements/kinds';
import type { ElementColumn } from '../../services/evaluation/checks/kinds';
import { FIRST_LOCAL_ID } from '../../services/server/ids';
import {
  type DefectInfo,
  type FaultInfo,
  type MeasureInfo,
  ParametersService,
} from '../../services/state/parameters.service';

/** What a list shows for the page that has opened it. */
export interface Caller<Condition, Start> {
  /** What is listed. */
  readonly where: Condition;
  /** What a new record starts with. */
  readonly start: Start;
}

/** What an empty list says, as the end of its key: the server has nothing on a place that is new to it. */
export function emptyHint(
  caller: Caller<{ readonly [column in ElementColumn]?: number }, unknown> | undefined,
): string {
  if (!caller) return 'none';
  const on = Object.values(PLACES).map(({ column }) => caller.where[column] ?? 0);
  return Math.max(...on) < FIRST_LOCAL_ID ? 'noneofelement' : 'noneofnew';
}

/**
 * Opens the list of a module for what another page works on: one element, evaluation or activity. The
 * list shows what belongs to that, starts new records on it, and leads back. Its number may have
 * changed then: count anew in `onViewEntered`, and in `onUploadEnded`.
 */
@Injectable({ providedIn: 'root' })
export class OpenList {
  readonly #navParams = inject(ParametersService);
  readonly #router = inject(Router);

  faults(faults: FaultInfo): Promise<boolean> {
    this.#navParams.setParams({ faults });
    return this.#router.navigateByUrl('MstStoPage');
  }

  defects(defects: DefectInfo): Promise<boolean> {
    this.#navParams.setParams({ defects });
    return this.#router.navigateByUrl('MstMglPage');
  }

  measures(measures: MeasureInfo): Promise<boolean> {
    this.#navParams.setParams({ measures });
    return this.#router.navigateByUrl('MnListePage');
  }
}
