import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DialogService } from '../../../components/dialog/dialog.service';
import { DbService } from '../../../services/db/db.service';
import type { EvaluatedElement } from '../../../services/evaluation/answers/answers';
import { removeFiles } from '../../../services/evaluation/answers/attached';
import { elementColumn } from '../../../services/evaluation/checks/headers';
import { categoryIds } from '../../../services/evaluation/checks/selection';
import type { TreeNode } from '../../../services/evaluation/tree/tree-node';
import { ElementWalk } from '../../../services/evaluation/walk/element-walk';
import { escapeText } from '../../../services/formats/text';
import { Pictures } from '../../../services/pictures/pictures.service';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { NewElements } from '../../evaluation/new-elements/new-elements';
import type { QuickCheck } from '../qc-check';
import { QcAuswahlhelperPage } from './qc-auswahlhelper.page';
import { exchangeElement, holdsAnything, joinCheck } from './qc-elements-data';

/** Rooms and installations that join a quick check while it is walked through. */
@Injectable()
export class QcElements {
  readonly #db = inject(DbService);
  readonly #dialogs = inject(DialogService);
  readonly #elements = inject(NewElements);
  readonly #overlays = inject(OverlaysService);
  readonly #pictures = inject(Pictures);
  readonly #translate = inject(TranslateService);
  readonly #walk = inject(ElementWalk);

  /** Another element of the object takes part too. */
  async getElement(check: QuickCheck): Promise<void> {
    const chosen = await this.#choose(check);
    if (!chosen) return;
    const { element, katname } = chosen;
    await this.#overlays.stored(async () => {
      await joinCheck(this.#db, check, element.id);
      await this.#elements.add(element, katname);
    });
  }

  /** Another element of the object takes the place of one. */
  async exchangeElement(check: QuickCheck, old: TreeNode): Promise<void> {
    const evaluated: EvaluatedElement = {
      typ: 'qc',
      check: check.row.id,
      itemtyp: elementColumn(check.row),
      itemref: old.id,
    };
    const chosen = await this.#choose(check, old);
    if (!chosen) return;
    if (await holdsAnything(this.#db, check, evaluated)) {
      const question = this.#text('CHECK.exchangeloses', { name: escapeText(old.name) });
      if (!(await this.#overlays.confirm(question))) return;
    }
    const { element, katname } = chosen;
    await this.#overlays.stored(async () => {
      const attached = await exchangeElement(this.#db, check, evaluated, element.id);
      await this.#elements.add(element, katname, old);
      await removeFiles(this.#pictures, attached);
    });
  }

  /** A new element in a building. */
  createElement(check: QuickCheck, building: TreeNode): Promise<void> {
    const { row, objekt_id, categories } = check;
    // others have all elements of their categories
    const join = row.special ? undefined : (id: number) => joinCheck(this.#db, check, id);
    const katids = categoryIds(categories);
    return this.#elements.create({ typ: row.typ, objekt_id, katids, join }, building);
  }

  async #choose(
    { row, objekt_id, categories }: QuickCheck,
    old?: TreeNode,
  ): Promise<{ element: TreeNode; katname?: string } | undefined> {
    const elements = this.#walk.itemList().filter(({ itemtyp }) => itemtyp);
    const chosen = await this.#dialogs.openDialog(QcAuswahlhelperPage, {
      typ: row.typ,
      objekt_id,
      gebid: this.#elements.building(old),
      ids: elements.map(({ id }) => id),
      exchange: !!old,
      katids: categoryIds(categories, 3),
      special: row.special === 1,
    });
    if (!chosen?.itemList.id) return undefined;
    return { element: chosen.itemList as TreeNode, katname: chosen.katname };
  }

  #text(key: string, values?: object): string {
    return this.#translate.instant(key, values);
  }
}
