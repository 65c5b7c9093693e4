import { computed, inject, Injectable } from '@angular/core';

import { DbService } from '../../services/db/db.service';
import { PLACE_BY_COLUMN } from '../../services/elements/kinds';
import type { Evaluated } from '../../services/evaluation/answers/answers';
import { checkOf } from '../../services/evaluation/checks/checks';
import { countFound, FOUND } from '../../services/evaluation/counts/found';
import { Walk } from '../../services/evaluation/walk/walk';
import { ModuleService } from '../../services/modules/module.service';
import { ConfigurationService } from '../../services/state/configuration.service';
import type { DefectInfo } from '../../services/state/parameters.service';
import { OpenList } from '../mst/open-list.service';
import { shownCount } from './shown-count';

/** Those of a service check count together, whatever category is shown. */
function foundAt({ typ, check, itemtyp, itemref }: Evaluated) {
  if (!itemtyp) return FOUND.getMglCountQS(check);
  const count = typ === 'zb' ? FOUND.getMglCountZb : FOUND.getMglCountQC;
  return count(check, { [itemtyp]: itemref });
}

/** The defects that were found in an evaluation. */
@Injectable()
export class ShownDefects {
  readonly #db = inject(DbService);
  readonly #lists = inject(OpenList);
  readonly #modules = inject(ModuleService);
  readonly #walk = inject(Walk);

  readonly mangelmodulaktiv = computed(() => this.#modules.module().includes('mangel'));
  /** The category of those that are found in an assessment; without it there are none. */
  readonly kat_mangelzb =
    Number(inject(ConfigurationService).getConfvalue('techstruktur_mangelzb')) || 0;
  readonly mangelCount = shownCount(0, ({ evaluated }) => countFound(this.#db, foundAt(evaluated)))
    .value;

  /** A new one belongs to the element or category that is shown. */
  async mglListe(): Promise<void> {
    const { evaluated, node } = this.#walk.shown()!;
    const { typ, check, katref, itemtyp, itemref, objekt_id } = evaluated;
    await this.#lists.defects({
      mglid: 0,
      typ: itemtyp ? PLACE_BY_COLUMN[itemtyp].mst : 'tech_id',
      mstname: node.name,
      selectedItem: itemtyp ? itemref : katref,
      selectedObjekt_id: objekt_id,
      ...(typ === 'zb'
        ? { mangeltyp: 'zb', mangeltech_id: this.kat_mangelzb }
        : { mangeltyp: 'gw', mangeltech_id: 0 }),
      ref_id: check,
      ref_typ: checkOf(typ).mangel as DefectInfo['ref_typ'],
    });
  }
}
