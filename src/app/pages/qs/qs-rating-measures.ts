import { effect, inject, Injectable, signal, untracked } from '@angular/core';

import { DialogService } from '../../components/dialog/dialog.service';
import { DbService } from '../../services/db/db.service';
import { countFound, FOUND } from '../../services/evaluation/found';
import type { Frage } from '../../services/evaluation/question';
import { Walk } from '../../services/evaluation/walk';
import { log } from '../../services/tools/log';
import { onUploadEnded } from '../classes/upload-ended';
import { measureInfo } from '../evaluation/measure-info';
import { MnEditPage } from '../mst/mn/mn-form.page';
import { OpenList } from '../mst/open-list.service';

const ORIGINS = { qs: 'ServiceCheck', rb: 'Reinigung', tb: 'Anlagen' } as const;

/** The measures of the category, room, installation or component that a service check shows. */
@Injectable()
export class QsRatingMeasures {
  readonly #db = inject(DbService);
  readonly #dialogs = inject(DialogService);
  readonly #lists = inject(OpenList);
  readonly #walk = inject(Walk);

  readonly itemMn = signal(0);

  constructor() {
    effect(() => {
      this.#walk.shown();
      untracked(() => void this.getMnCount());
    });
    onUploadEnded(() => this.getMnCount());
  }

  /** After any of them came or went. */
  async getMnCount(): Promise<void> {
    const shown = this.#walk.shown();
    if (!shown) return;
    const { check, katref, itemkompref, itemtyp, itemref } = shown.evaluated;
    const found = itemtyp
      ? FOUND.getMnCountBewertung(itemkompref, { [itemtyp]: itemref })
      : FOUND.getMnCount(check, katref, itemkompref);
    try {
      const count = await countFound(this.#db, found);
      if (this.#walk.shown() === shown) this.itemMn.set(count);
    } catch (error) {
      log('getMnCount', error);
    }
  }

  /** A measure for a question, or the list of those for its category or element. */
  async mnCreate(frage?: Frage): Promise<void> {
    const { evaluated } = this.#walk.shown()!;
    const { typ, check, katref, itemkompref: komp, itemtyp, itemref } = evaluated;
    const reftyp = ORIGINS[typ as keyof typeof ORIGINS];
    const mninfo = { ...measureInfo(evaluated, reftyp, frage?.id), komp };
    if (frage) {
      await this.#dialogs.openDialog(MnEditPage, mninfo);
      return this.getMnCount();
    }
    await this.#lists.measures({
      typ: itemtyp ? 'bw' : 'qs',
      aid: check,
      catid: katref,
      komp,
      ...(itemtyp && { selectedItem: itemref, selectedItemTyp: itemtyp }),
      mninfo,
    });
  }
}
