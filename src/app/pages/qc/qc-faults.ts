import { computed, inject, Injectable } from '@angular/core';

import { DialogService } from '../../components/dialog/dialog.service';
import { DbService } from '../../services/db/db.service';
import { PLACE_BY_COLUMN } from '../../services/elements/kinds';
import type { Frage } from '../../services/evaluation/answers/question';
import { countByQuestion, FOUND } from '../../services/evaluation/counts/found';
import { Walk } from '../../services/evaluation/walk/walk';
import { ModuleService } from '../../services/modules/module.service';
import { shownCount } from '../evaluation/shown-count';
import { OpenList } from '../mst/open-list.service';
import { MstStoEditPage } from '../mst/sto/sto-form.page';

/** The faults of the element that a quick check shows. */
@Injectable()
export class QcFaults {
  readonly #db = inject(DbService);
  readonly #dialogs = inject(DialogService);
  readonly #lists = inject(OpenList);
  readonly #modules = inject(ModuleService);
  readonly #walk = inject(Walk);

  readonly sto = computed(() => this.#modules.module().includes('anl-stoerung'));
  /** Also tells each question how many it has. */
  readonly #count = shownCount(0, async ({ evaluated, fragen }) => {
    const { check, itemtyp, itemref } = evaluated;
    const found = FOUND.getStoCountChecks(check, { [itemtyp]: itemref });
    const faults = await countByQuestion(this.#db, found);
    for (const frage of fragen) frage.sto = faults.get(frage.id) ?? 0;
    return [...faults.values()].reduce((sum, count) => sum + count, 0);
  });
  readonly itemSto = this.#count.value;

  /** A fault for a question, or the list of those for the element. */
  async stoCreate(frage?: Frage): Promise<void> {
    const { evaluated, node } = this.#walk.shown()!;
    const { check, itemtyp, itemref, objekt_id } = evaluated;
    const stoinfo = {
      stoid: 0,
      typ: itemtyp && PLACE_BY_COLUMN[itemtyp].mst,
      mstname: node.name,
      selectedItem: itemref,
      selectedObjekt_id: objekt_id,
      ref_id: check,
      akt_id: 0,
      quest_id: frage?.id ?? 0,
      beschreibung: frage?.name ?? '',
    };
    if (frage) {
      await this.#dialogs.openDialog(MstStoEditPage, stoinfo);
      return this.#count.recount();
    }
    await this.#lists.faults(stoinfo);
  }
}
