import { computed, effect, inject, Injectable, signal, untracked } from '@angular/core';

import { DialogService } from '../../components/dialog/dialog.service';
import { DbService } from '../../services/db/db.service';
import { CategoryWalk } from '../../services/evaluation/category-walk';
import { countFound, FOUND } from '../../services/evaluation/found';
import type { Frage } from '../../services/evaluation/question';
import { ModuleService } from '../../services/modules/module.service';
import type { MeasureInfo } from '../../services/parameters/parameters.service';
import { log } from '../../services/tools/log';
import { onUploadEnded } from '../classes/upload-ended';
import { MnEditPage } from '../mst/mn/mn-form.page';
import { OpenList } from '../mst/open-list.service';

/** The measures of the category that a service check shows, and the defects of the check. */
@Injectable()
export class QsRecords {
  readonly #db = inject(DbService);
  readonly #dialogs = inject(DialogService);
  readonly #lists = inject(OpenList);
  readonly #modules = inject(ModuleService);
  readonly #walk = inject(CategoryWalk);

  readonly mangelmodulaktiv = computed(() => this.#modules.module().includes('mangel'));
  readonly aktuellK3mn = signal(0);
  readonly mangelCount = signal(0);

  constructor() {
    effect(() => {
      this.#walk.shown();
      untracked(() => void this.count());
    });
    onUploadEnded(() => this.count());
  }

  /** After any of them came or went. */
  async count(): Promise<void> {
    const shown = this.#walk.shown();
    if (!shown) return;
    const { check, katref, itemkompref } = shown.evaluated;
    try {
      const measures = await countFound(this.#db, FOUND.getMnCount(check, katref, itemkompref));
      const defects = await countFound(this.#db, FOUND.getMglCountQS(check));
      if (this.#walk.shown() !== shown) return;
      this.aktuellK3mn.set(measures);
      this.mangelCount.set(defects);
    } catch (error) {
      log('getMnCount', error);
    }
  }

  /** A measure for a question, or the list of those for its category or duplicate. */
  async mnCreate(frage?: Frage): Promise<void> {
    const { check, katref, itemkompref, objekt_id } = this.#walk.shown()!.evaluated;
    const mninfo: MeasureInfo = {
      mid: 0,
      catid: katref,
      selectedObjekt_id: objekt_id,
      reftyp: 'ServiceCheck',
      refid: check,
      komp: itemkompref,
      questid: frage?.id ?? 0,
      selectedItem: 0,
    };
    if (frage) {
      await this.#dialogs.openDialog(MnEditPage, mninfo);
      return this.count();
    }
    await this.#lists.measures({
      typ: 'qs',
      aid: check,
      catid: katref,
      komp: itemkompref,
      mninfo,
    });
  }

  /** All defects of the check; a new one belongs to the category that is shown. */
  async mglListe(): Promise<void> {
    const { node, evaluated } = this.#walk.shown()!;
    await this.#lists.defects({
      mglid: 0,
      typ: 'tech_id',
      mstname: node.name,
      selectedItem: node.id,
      selectedObjekt_id: evaluated.objekt_id,
      mangeltyp: 'gw',
      mangeltech_id: 0,
      ref_id: evaluated.check,
      ref_typ: 'qs_id',
    });
  }
}
