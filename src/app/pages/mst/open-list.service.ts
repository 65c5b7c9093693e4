import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';

import {
  type DefectInfo,
  type FaultsOf,
  type MeasuresOf,
  ParametersService,
} from '../../services/state/parameters.service';

/** What a list shows for the page that has opened it. */
export interface Caller<Condition, Start> {
  /** What is listed. */
  readonly where: Condition;
  /** What a new record starts with. */
  readonly start: Start;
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

  faults(of: FaultsOf): Promise<boolean> {
    this.#navParams.setParams(of);
    return this.#router.navigateByUrl('MstStoPage');
  }

  defects(of: DefectInfo): Promise<boolean> {
    this.#navParams.setParams(of);
    return this.#router.navigateByUrl('MstMglPage');
  }

  measures(of: MeasuresOf): Promise<boolean> {
    this.#navParams.setParams(of);
    return this.#router.navigateByUrl('MnListePage');
  }
}
