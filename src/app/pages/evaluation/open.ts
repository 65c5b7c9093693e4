import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';

import { Store } from '../../platform/store';
import { DbService } from '../../services/db/db.service';
import { noteOpened } from '../../services/elements/opened';
import type { CheckRecord } from '../../services/evaluation/checks/checks';
import { OverlaysService } from '../../services/screen/overlays.service';
import { ParametersService } from '../../services/state/parameters.service';
import { UploadRoad } from '../../services/transfer/upload/upload-road.service';

/** The parts of a service check: general, questionnaire, rooms, installations. */
const PARTS = {
  qs: 'QsMenuBewertungPage',
  fk: 'QsMenuFragenkatalogPage',
  rb: 'QsMenuRbewertungPage',
  tb: 'QsMenuTbewertungPage',
} as const;

/**
 * Opens an evaluation, from wherever. False while an upload is on its way: what is answered now would
 * never go up.
 */
@Injectable({ providedIn: 'root' })
export class OpenEvaluation {
  readonly #db = inject(DbService);
  readonly #navParams = inject(ParametersService);
  readonly #overlays = inject(OverlaysService);
  readonly #road = inject(UploadRoad);
  readonly #router = inject(Router);
  readonly #store = inject(Store);

  /** The elements of a special one have one category each. */
  quickCheck(id: number, special: boolean): Promise<boolean> {
    const page = special ? 'QcMenuSbewertungPage' : 'QcMenuNbewertungPage';
    return this.#open(`QcListePage/${page}`, 'quickcheck', id);
  }

  serviceCheck(part: keyof typeof PARTS, id: number): Promise<boolean> {
    return this.#open(`QsListePage/${PARTS[part]}`, 'servicecheck', id);
  }

  /** From data collection it opens at the installation whose form lies below. */
  async assessment(id: number, anlage_id = 0): Promise<boolean> {
    if (anlage_id) await this.#store.set('lastzbanlage', `${anlage_id}`);
    return this.#open('ZbListePage/ZbMenuNbewertungPage', 'zustandsbewertung', id, anlage_id > 0);
  }

  async #open(url: string, record: CheckRecord, id: number, ausda = false): Promise<boolean> {
    if (this.#road.busy()) return false;
    if (!(await this.#overlays.stored(() => noteOpened(this.#db, record, id)))) return false;
    this.#navParams.setParams({ ausda });
    return this.#router.navigateByUrl(url);
  }
}
