import { computed, inject, Injectable } from '@angular/core';

import { DialogService } from '../../components/dialog/dialog.service';
import { DbService } from '../../services/db/db.service';
import { PLACE_BY_COLUMN } from '../../services/elements/kinds';
import type { Evaluated } from '../../services/evaluation/answers/answers';
import type { Frage } from '../../services/evaluation/answers/question';
import type { EvaluationKind } from '../../services/evaluation/checks/kinds';
import type { MeasureOrigin } from '../../services/evaluation/checks/measure-origins';
import { countFound, FOUND } from '../../services/evaluation/counts/found';
import { Walk } from '../../services/evaluation/walk/walk';
import { ModuleService } from '../../services/modules/module.service';
import { MnEditPage } from '../mst/mn/mn-form.page';
import { OpenList } from '../mst/open-list.service';
import { shownCount } from './shown-count';

interface Kind {
  readonly reftyp: MeasureOrigin;
  found(evaluated: Evaluated): Parameters<typeof countFound>[1];
}

const at = ({ itemtyp, itemref }: Evaluated) => ({ [itemtyp]: itemref });

const rating = (reftyp: MeasureOrigin): Kind => ({
  reftyp,
  found: (evaluated) => FOUND.getMnCountBewertung(evaluated.itemkompref, at(evaluated)),
});
const quickcheck: Kind = {
  reftyp: 'QuickCheck',
  found: (evaluated) => FOUND.getMnCountChecks(evaluated.check, at(evaluated)),
};

/** Questionnaires have none. */
const KINDS: Readonly<Record<Exclude<EvaluationKind, 'fk'>, Kind>> = {
  qs: {
    reftyp: 'ServiceCheck',
    found: ({ check, katref, itemkompref }) => FOUND.getMnCount(check, katref, itemkompref),
  },
  rb: rating('Reinigung'),
  tb: rating('Anlagen'),
  qc: quickcheck,
  qcn: quickcheck,
  zb: {
    reftyp: 'zb',
    found: (evaluated) => FOUND.getMnCountzb(evaluated.check, at(evaluated), evaluated.katref),
  },
};

const kindOf = ({ typ }: Evaluated) => KINDS[typ as keyof typeof KINDS];

/** The measures of the element or category that an evaluation shows. */
@Injectable()
export class ShownMeasures {
  readonly #db = inject(DbService);
  readonly #dialogs = inject(DialogService);
  readonly #lists = inject(OpenList);
  readonly #modules = inject(ModuleService);
  readonly #walk = inject(Walk);

  readonly mnmodulaktiv = computed(() => this.#modules.module().includes('massnahmen'));
  readonly #count = shownCount(0, ({ evaluated }) =>
    countFound(this.#db, kindOf(evaluated).found(evaluated)),
  );
  readonly itemMn = this.#count.value;

  /** A measure for a question, or the list of those for its element or category. */
  async mnCreate(frage?: Frage): Promise<void> {
    const { evaluated } = this.#walk.shown()!;
    const { check, katref: catid, itemkompref: komp, itemtyp, itemref, objekt_id } = evaluated;
    const mninfo = {
      mid: 0,
      catid,
      selectedObjekt_id: objekt_id,
      reftyp: kindOf(evaluated).reftyp,
      refid: check,
      komp,
      questid: frage?.id ?? 0,
      selectedItem: itemref,
      typ: itemtyp && PLACE_BY_COLUMN[itemtyp].mst,
    };
    if (frage) {
      await this.#dialogs.openDialog(MnEditPage, mninfo);
      return this.#count.recount();
    }
    await this.#lists.measures(mninfo);
  }
}
