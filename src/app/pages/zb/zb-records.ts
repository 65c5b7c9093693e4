import { computed, effect, inject, Injectable, signal, untracked } from '@angular/core';

import { DialogService } from '../../components/dialog/dialog.service';
import { CameraPage } from '../../components/modals/camera/camera.page';
import { DbService } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import { countFound, FOUND } from '../../services/evaluation/found';
import type { Frage } from '../../services/evaluation/question';
import { Walk } from '../../services/evaluation/walk';
import { ModuleService } from '../../services/modules/module.service';
import type { MeasuresOf } from '../../services/parameters/parameters.service';
import { ConfigurationService } from '../../services/tools/configuration.service';
import { log } from '../../services/tools/log';
import { UploadRoad } from '../../services/transfer/upload-road.service';
import { ELEMENT_NAMES, measureInfo } from '../evaluation/measure-info';
import { MnEditPage } from '../mst/mn/mn-form.page';
import { OpenList } from '../mst/open-list.service';

/** An installation can have so many photos here. */
const PHOTOS = 4;

/** The measures, defects and photos of the element that a condition assessment shows. */
@Injectable()
export class ZbRecords {
  readonly #configuration = inject(ConfigurationService);
  readonly #db = inject(DbService);
  readonly #dialogs = inject(DialogService);
  readonly #lists = inject(OpenList);
  readonly #modules = inject(ModuleService);
  readonly #road = inject(UploadRoad);
  readonly #walk = inject(Walk);

  readonly mnmodulaktiv = computed(() => this.#modules.module().includes('massnahmen'));
  readonly mangelmodulaktiv = computed(() => this.#modules.module().includes('mangel'));
  /** The category of defects that are found in an assessment; without it there are none. */
  readonly kat_mangelzb = Number(this.#configuration.getConfvalue('techstruktur_mangelzb')) || 0;

  readonly itemMn = signal(0);
  readonly mangelCount = signal(0);
  readonly anlagebilder = signal(0);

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
    const { check, katref, itemtyp, itemref } = shown.evaluated;
    const at = { [itemtyp]: itemref };
    try {
      const measures = await countFound(this.#db, FOUND.getMnCountzb(check, at, katref));
      const defects = await countFound(this.#db, FOUND.getMglCountZb(check, at));
      const installation = itemtyp === 'anlage_id' ? await this.#installation(itemref) : undefined;
      if (this.#walk.shown() !== shown) return;
      this.itemMn.set(measures);
      this.mangelCount.set(defects);
      this.anlagebilder.set(installation?.bilder ?? 0);
    } catch (error) {
      log('getMnCount', error);
    }
  }

  /** A measure for a question, or the list of those for the element in this category. */
  async mnCreate(frage?: Frage): Promise<void> {
    const { evaluated } = this.#walk.shown()!;
    const { check, katref, itemtyp, itemref } = evaluated;
    const mninfo = measureInfo(evaluated, 'zb', frage?.id);
    if (frage) {
      await this.#dialogs.openDialog(MnEditPage, mninfo);
      return this.count();
    }
    await this.#lists.measures({
      typ: 'zb',
      aid: check,
      catid: katref,
      komp: check,
      selectedItem: itemref,
      selectedItemTyp: itemtyp as MeasuresOf['selectedItemTyp'],
      mninfo,
    });
  }

  /** All defects of the assessment; a new one is on the element. */
  async mglListe(): Promise<void> {
    const { evaluated, node } = this.#walk.shown()!;
    await this.#lists.defects({
      mglid: 0,
      typ: ELEMENT_NAMES[evaluated.itemtyp],
      mstname: node.name,
      selectedItem: evaluated.itemref,
      selectedObjekt_id: evaluated.objekt_id,
      mangeltyp: 'zb',
      mangeltech_id: this.kat_mangelzb,
      ref_id: evaluated.check,
      ref_typ: 'zb_id',
    });
  }

  /** Those of the installation itself, as its register shows them. */
  async photoModal(): Promise<void> {
    if (this.#road.busy()) return;
    const { itemref: id, objekt_id } = this.#walk.shown()!.evaluated;
    const installation = await this.#installation(id);
    await this.#dialogs.openDialog(CameraPage, {
      pfad: 'anlagen',
      id,
      onlineid: installation?.online_id ?? 0,
      objekt_id,
      max: PHOTOS,
    });
    await this.count();
  }

  async #installation(id: number) {
    const installations = qb.selectFrom('vrk_anlagen').select(['online_id', 'bilder']);
    return (await this.#db.query(installations.where('id', '=', id))).rows.at(0);
  }
}
