import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DialogService } from '../../components/dialog/dialog.service';
import { ErstellerPage } from '../../components/modals/ersteller/ersteller.page';
import { QcAuswahlhelperPage } from '../../components/modals/qc-auswahlhelper/qc-auswahlhelper.page';
import { DbService } from '../../services/db/db.service';
import type { EvaluatedElement } from '../../services/evaluation/answers';
import { removeFiles } from '../../services/evaluation/attached';
import { ElementWalk } from '../../services/evaluation/element-walk';
import { elementColumn } from '../../services/evaluation/headers';
import { addElement } from '../../services/evaluation/new-element';
import { categoryIds } from '../../services/evaluation/selection';
import { Pictures } from '../../services/pictures/pictures.service';
import { categoryNode, type TreeNode } from '../../services/places/tree-node';
import { OverlaysService } from '../../services/tools/overlays.service';
import { escapeText } from '../../services/tools/text';
import type { QuickCheck } from './qc-check';
import { exchangeElement, floorOf, holdsAnything, joinCheck } from './qc-elements-data';

/** Rooms and installations that join a quick check while it is walked through. */
@Injectable()
export class QcElements {
  readonly #db = inject(DbService);
  readonly #dialogs = inject(DialogService);
  readonly #overlays = inject(OverlaysService);
  readonly #pictures = inject(Pictures);
  readonly #translate = inject(TranslateService);
  readonly #walk = inject(ElementWalk);

  /** Another element of the object takes part too. */
  async getElement(check: QuickCheck): Promise<void> {
    const chosen = await this.#choose(check, false);
    if (!chosen) return;
    const { element, group } = chosen;
    await this.#overlays.stored(async () => {
      await joinCheck(this.#db, check, Number(element.id));
      await this.#add(element, group);
    });
  }

  /** Another element of the object takes the place of one. */
  async exchangeElement(check: QuickCheck, old: TreeNode): Promise<void> {
    const evaluated: EvaluatedElement = {
      typ: 'qc',
      check: check.row.id,
      itemtyp: elementColumn(check.row),
      itemref: Number(old.id),
    };
    const chosen = await this.#choose(check, true);
    if (!chosen) return;
    if (await holdsAnything(this.#db, check, evaluated)) {
      const question = this.#text('CHECK.exchangeloses', { name: escapeText(old.name) });
      if (!(await this.#overlays.confirm(question))) return;
    }
    const { element, group } = chosen;
    await this.#overlays.stored(async () => {
      const id = Number(element.id);
      const attached = await exchangeElement(this.#db, check, evaluated, id);
      await this.#add(element, group, old);
      await removeFiles(this.#pictures, attached);
    });
  }

  /** A new element in a building. */
  async createElement(check: QuickCheck, building: TreeNode): Promise<void> {
    const { row, objekt_id } = check;
    const floors = this.#walk.itemList().filter(({ level, ref }) => level === 2 && !!ref);
    const created = await this.#dialogs.openDialog(ErstellerPage, {
      typ: row.typ,
      reftyp: 'qc',
      katids: categoryIds(check.categories),
      geschosse: floors.filter(({ ref }) => ref === building.id) as { id: number }[],
      gebid: Number(building.id),
      objekt_id,
    });
    const element = created?.neueElementObjekt;
    if (!created || !element?.id) return;
    await this.#overlays.stored(async () => {
      // others have all elements of their categories
      if (!row.special) await joinCheck(this.#db, check, created.elementid);
      await this.#add(
        element as TreeNode,
        await this.#groupOf(element as TreeNode, created.katname),
      );
    });
  }

  async #choose(
    { row, objekt_id, categories }: QuickCheck,
    exchange: boolean,
  ): Promise<{ element: TreeNode; group: TreeNode } | undefined> {
    const elements = this.#walk.itemList().filter(({ itemtyp }) => itemtyp);
    const chosen = await this.#dialogs.openDialog(QcAuswahlhelperPage, {
      typ: row.typ,
      objekt_id,
      ids: elements.map(({ id }) => Number(id)),
      exchange,
      katids: categoryIds(categories, 3),
      special: row.special === 1,
    });
    if (!chosen?.itemList.id) return undefined;
    const element = chosen.itemList as TreeNode;
    return { element, group: await this.#groupOf(element, chosen.katname) };
  }

  async #groupOf(element: TreeNode, katname = ''): Promise<TreeNode> {
    if (element.itemtyp === 'raum_id') return floorOf(this.#db, element);
    return categoryNode(katname, element.tech_id, element.app ?? 0);
  }

  #add(element: TreeNode, group: TreeNode, old?: TreeNode): Promise<void> {
    return addElement(this.#walk, { element, group }, this.#text('GENERAL.FM.nobuilding'), old);
  }

  #text(key: string, values?: object): string {
    return this.#translate.instant(key, values);
  }
}
