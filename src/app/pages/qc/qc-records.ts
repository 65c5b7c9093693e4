import { computed, effect, inject, Injectable, signal, untracked } from '@angular/core';

import { DialogService } from '../../components/dialog/dialog.service';
import { DbService } from '../../services/db/db.service';
import type { Evaluated } from '../../services/evaluation/answers';
import { countByQuestion, countFound, FOUND } from '../../services/evaluation/found';
import type { Frage } from '../../services/evaluation/question';
import { Walk } from '../../services/evaluation/walk';
import { ModuleService } from '../../services/modules/module.service';
import type { FaultInfo } from '../../services/parameters/parameters.service';
import { log } from '../../services/tools/log';
import { ELEMENT_NAMES, measureInfo } from '../evaluation/measure-info';
import { MnEditPage } from '../mst/mn/mn-form.page';
import { OpenList } from '../mst/open-list.service';
import { MstStoEditPage } from '../mst/sto/sto-form.page';

type Column = 'raum_id' | 'anlage_id';

/** The measures, faults and defects of the element that a quick check shows. */
@Injectable()
export class QcRecords {
  readonly #db = inject(DbService);
  readonly #dialogs = inject(DialogService);
  readonly #lists = inject(OpenList);
  readonly #modules = inject(ModuleService);
  readonly #walk = inject(Walk);

  readonly mnmodulaktiv = this.#has('massnahmen');
  readonly sto = this.#has('anl-stoerung');
  readonly mangelmodulaktiv = this.#has('mangel');

  readonly itemMn = signal(0);
  readonly itemSto = signal(0);
  readonly mangelCount = signal(0);

  constructor() {
    effect(() => {
      this.#walk.shown();
      untracked(() => void this.count());
    });
  }

  /** After any of them came or went. */
  async count(): Promise<void> {
    const shown = this.#walk.shown();
    if (!shown) return;
    const { check, itemtyp, itemref } = shown.evaluated;
    const at = { [itemtyp]: itemref };
    try {
      const measures = await countFound(this.#db, FOUND.getMnCountChecks(check, at));
      const faults = await countByQuestion(this.#db, FOUND.getStoCountChecks(check, at));
      const defects = await countFound(this.#db, FOUND.getMglCountQC(check, at));
      if (this.#walk.shown() !== shown) return;
      this.itemMn.set(measures);
      this.itemSto.set([...faults.values()].reduce((sum, count) => sum + count, 0));
      this.mangelCount.set(defects);
      for (const frage of shown.fragen) frage.sto = faults.get(frage.id) ?? 0;
    } catch (error) {
      log('getMnCount', error);
    }
  }

  /** A measure for a question, or the list of those for the element. */
  async mnCreate(frage?: Frage): Promise<void> {
    const { evaluated } = this.#walk.shown()!;
    const { check, katref, itemref } = evaluated;
    const mninfo = measureInfo(evaluated, 'QuickCheck', frage?.id);
    if (frage) {
      await this.#dialogs.openDialog(MnEditPage, mninfo);
      return this.count();
    }
    await this.#lists.measures({
      typ: 'qc',
      aid: check,
      catid: katref,
      komp: check,
      selectedItem: itemref,
      selectedItemTyp: evaluated.itemtyp as Column,
      mninfo,
    });
  }

  /** The same for faults. */
  async stoCreate(frage?: Frage): Promise<void> {
    const { evaluated, node } = this.#walk.shown()!;
    const stoinfo = faultInfo(evaluated, node.name, frage);
    if (frage) {
      await this.#dialogs.openDialog(MstStoEditPage, stoinfo);
      return this.count();
    }
    const { itemtyp, itemref } = evaluated;
    await this.#lists.faults({ selectedItem: itemref, selectedItemTyp: itemtyp, stoinfo });
  }

  async mglListe(): Promise<void> {
    const { evaluated, node } = this.#walk.shown()!;
    await this.#lists.defects({
      mglid: 0,
      typ: ELEMENT_NAMES[evaluated.itemtyp],
      mstname: node.name,
      selectedItem: evaluated.itemref,
      selectedObjekt_id: evaluated.objekt_id,
      mangeltyp: 'gw',
      mangeltech_id: 0,
      ref_id: evaluated.check,
      ref_typ: 'qc_id',
    });
  }

  #has(modul: string) {
    return computed(() => this.#modules.module().includes(modul));
  }
}

function faultInfo(
  { check, itemtyp, itemref, objekt_id }: Evaluated,
  mstname: string,
  frage?: Frage,
): FaultInfo {
  return {
    stoid: 0,
    typ: ELEMENT_NAMES[itemtyp],
    mstname,
    selectedItem: itemref,
    selectedObjekt_id: objekt_id,
    ref_id: check,
    akt_id: 0,
    quest_id: frage?.id ?? 0,
    beschreibung: frage?.name ?? '',
  };
}
