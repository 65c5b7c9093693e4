import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';

import { Store } from '../../platform/store';
import { ParametersService } from '../../services/parameters/parameters.service';
import { UploadRoad } from '../../services/transfer/upload-road.service';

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
  readonly #navParams = inject(ParametersService);
  readonly #road = inject(UploadRoad);
  readonly #router = inject(Router);
  readonly #store = inject(Store);

  /** The elements of a special one have one category each. */
  quickCheck(id: number, special: boolean): Promise<boolean> {
    const page = special ? 'QcMenuSbewertungPage' : 'QcMenuNbewertungPage';
    return this.#open(`QcListePage/${page}`, { qid: id });
  }

  serviceCheck(part: keyof typeof PARTS, id: number): Promise<boolean> {
    return this.#open(`QsListePage/${PARTS[part]}`, { aid: id });
  }

  /** From data collection it opens at the installation whose form lies below. */
  assessment(id: number, anlage_id = 0): Promise<boolean> {
    const entries = { zid: id, ...(anlage_id && { lastzbanlage: anlage_id }) };
    return this.#open('ZbListePage/ZbMenuNbewertungPage', entries, anlage_id > 0);
  }

  /** The page reads the entries, also after a restart in a browser. */
  async #open(
    url: string,
    entries: Readonly<Record<string, number>>,
    ausda = false,
  ): Promise<boolean> {
    if (this.#road.busy()) return false;
    for (const [key, id] of Object.entries(entries)) await this.#store.set(key, `${id}`);
    this.#navParams.setParams({ ausda });
    return this.#router.navigateByUrl(url);
  }
}
