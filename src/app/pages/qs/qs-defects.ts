import { computed, effect, inject, Injectable, signal, untracked } from '@angular/core';

import { DbService } from '../../services/db/db.service';
import { CategoryWalk } from '../../services/evaluation/category-walk';
import { countFound, FOUND } from '../../services/evaluation/found';
import { ModuleService } from '../../services/modules/module.service';
import { log } from '../../services/tools/log';
import { onUploadEnded } from '../classes/upload-ended';
import { OpenList } from '../mst/open-list.service';

/** The defects that were found with a service check. */
@Injectable()
export class QsDefects {
  readonly #db = inject(DbService);
  readonly #lists = inject(OpenList);
  readonly #modules = inject(ModuleService);
  readonly #walk = inject(CategoryWalk);

  readonly mangelmodulaktiv = computed(() => this.#modules.module().includes('mangel'));
  readonly mangelCount = signal(0);

  constructor() {
    effect(() => {
      this.#walk.shown();
      untracked(() => void this.getMglCount());
    });
    onUploadEnded(() => this.getMglCount());
  }

  /** All of them, whatever category is shown. */
  async getMglCount(): Promise<void> {
    const shown = this.#walk.shown();
    if (!shown) return;
    try {
      this.mangelCount.set(await countFound(this.#db, FOUND.getMglCountQS(shown.evaluated.check)));
    } catch (error) {
      log('getMglCount', error);
    }
  }

  /** A new one belongs to the category that is shown. */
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
