import { effect, inject, Injectable, signal, untracked } from '@angular/core';

import { DialogService } from '../../components/dialog/dialog.service';
import { DbService } from '../../services/db/db.service';
import { countFound, FOUND } from '../../services/evaluation/found';
import type { Frage } from '../../services/evaluation/question';
import { Walk } from '../../services/evaluation/walk';
import type { MeasuresOf } from '../../services/parameters/parameters.service';
import { log } from '../../services/tools/log';
import { onUploadEnded } from '../classes/upload-ended';
import { measureInfo } from '../evaluation/measure-info';
import { MnEditPage } from '../mst/mn/mn-form.page';
import { OpenList } from '../mst/open-list.service';

/** The measures of the room, installation or component that a service check shows. */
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
    const { itemkompref, itemtyp, itemref } = shown.evaluated;
    const found = FOUND.getMnCountBewertung(itemkompref, { [itemtyp]: itemref });
    try {
      const count = await countFound(this.#db, found);
      if (this.#walk.shown() === shown) this.itemMn.set(count);
    } catch (error) {
      log('getMnCount', error);
    }
  }

  /** A measure for a question, or the list of those for the element. */
  async mnCreate(frage?: Frage): Promise<void> {
    const { evaluated } = this.#walk.shown()!;
    const { typ, check, katref, itemkompref: komp, itemtyp, itemref } = evaluated;
    const reftyp = typ === 'rb' ? 'Reinigung' : 'Anlagen';
    const mninfo = { ...measureInfo(evaluated, reftyp, frage?.id), komp };
    if (frage) {
      await this.#dialogs.openDialog(MnEditPage, mninfo);
      return this.getMnCount();
    }
    await this.#lists.measures({
      typ: 'bw',
      aid: check,
      catid: katref,
      komp,
      selectedItem: itemref,
      selectedItemTyp: itemtyp as MeasuresOf['selectedItemTyp'],
      mninfo,
    });
  }
}
