import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';

import { Store } from '../../platform/store';
import {
  type PageParameters,
  ParametersService,
} from '../../services/parameters/parameters.service';
import { UploadRoad } from '../../services/transfer/upload-road.service';

interface Check {
  readonly id: number;
  readonly name: string;
}

interface QuickCheck extends Check {
  readonly typ: string;
  /** 1: its elements have one category each. */
  readonly special: number | null;
}

interface Assessment extends Check {
  readonly typ: string;
  /** The element that it opens at, if not at the last one. */
  readonly element?: Check;
}

/** The parts of a service check: general, questionnaire, rooms, installations. */
const PARTS = {
  qs: 'QsMenuBewertungPage',
  fk: 'QsMenuFragenkatalogPage',
  rb: 'QsMenuRbewertungPage',
  tb: 'QsMenuTbewertungPage',
} as const;

/** The page to which closing an evaluation leads back, if it is not the list of its module. */
type From = Pick<PageParameters, 'ausakt' | 'ausda'>;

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

  quickCheck({ id, name, typ, special }: QuickCheck, from: From = {}): Promise<boolean> {
    const page = Number(special) === 1 ? 'QcMenuSbewertungPage' : 'QcMenuNbewertungPage';
    const entries = { qid: `${id}`, qcname: name, typ };
    return this.#open(`QcListePage/${page}`, entries, { id, qcname: name, ...from });
  }

  serviceCheck(part: keyof typeof PARTS, { id, name }: Check, from: From = {}): Promise<boolean> {
    const entries = { aid: `${id}`, qsname: name };
    return this.#open(`QsListePage/${PARTS[part]}`, entries, { id, qsname: name, ...from });
  }

  assessment({ id, name, typ, element }: Assessment, from: From = {}): Promise<boolean> {
    const entries = {
      zid: `${id}`,
      zbname: name,
      typ,
      ...(element && {
        [`lastzb${typ}`]: `${element.id}`,
        [`lastzbelementname${typ}`]: element.name,
      }),
    };
    return this.#open('ZbListePage/ZbMenuNbewertungPage', entries, { id, zbname: name, ...from });
  }

  /** The page reads the entries, also after a restart in a browser. */
  async #open(
    url: string,
    entries: Readonly<Record<string, string>>,
    params: PageParameters,
  ): Promise<boolean> {
    if (this.#road.busy()) return false;
    for (const [key, value] of Object.entries(entries)) await this.#store.set(key, value);
    this.#navParams.setParams({ ausakt: false, ...params });
    return this.#router.navigateByUrl(url);
  }
}
