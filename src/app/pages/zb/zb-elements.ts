import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DialogService } from '../../components/dialog/dialog.service';
import { loadCategories } from '../../components/helpers/picker/category-tree';
import { ErstellerPage } from '../../components/modals/ersteller/ersteller.page';
import { ZbAuswahlhelperPage } from '../../components/modals/zb-auswahlhelper/zb-auswahlhelper.page';
import { DbService } from '../../services/db/db.service';
import { assess } from '../../services/evaluation/assessed';
import { elementsIn } from '../../services/evaluation/element-check';
import { ElementWalk } from '../../services/evaluation/element-walk';
import { addElement } from '../../services/evaluation/new-element';
import { categoryNode, type TreeNode } from '../../services/places/tree-node';
import { ConfigurationService } from '../../services/tools/configuration.service';
import { OverlaysService } from '../../services/tools/overlays.service';
import { type Assessed, regrown, storedTree } from './zb-elements-data';

/** Rooms and installations that join a condition assessment while it is walked through. */
@Injectable()
export class ZbElements {
  readonly #configuration = inject(ConfigurationService);
  readonly #db = inject(DbService);
  readonly #dialogs = inject(DialogService);
  readonly #overlays = inject(OverlaysService);
  readonly #translate = inject(TranslateService);
  readonly #walk = inject(ElementWalk);

  /** Others of the object take part too, and the first of them is shown. */
  async getElement(assessed: Assessed): Promise<void> {
    const chosen = await this.#dialogs.openDialog(ZbAuswahlhelperPage, {
      typ: assessed.zb_typ ?? '',
      objekt_id: assessed.objekt_id,
      aktuelle_ids: elementsIn(this.#walk.itemList()).map(({ id }) => Number(id)),
    });
    if (!chosen?.itemList.length) return;
    await this.#overlays.storing(async () => {
      await this.#join(assessed, chosen.itemList);
      const grown = await storedTree(this.#db, assessed, {
        nobuilding: this.#text('GENERAL.FM.nobuilding'),
        nocategory: this.#text('GENERAL.GENERAL.nocategory'),
      });
      await this.#walk.changeTree((nodes) => regrown(nodes, grown));
      const first = elementsIn(this.#walk.itemList()).find(({ id }) => id === chosen.itemList[0]);
      if (first) await this.#walk.fragenladen(first);
    });
  }

  /** A new element in a building. */
  async createElement(assessed: Assessed, building: TreeNode): Promise<void> {
    const isRoom = assessed.zb_typ === 'raum';
    const root = isRoom ? 'techstruktur_din277_id' : 'techstruktur_din276_id';
    const categories = await loadCategories(
      this.#db,
      Number.parseInt(this.#configuration.getConfvalue(root)) || 0,
    );
    const groups = this.#walk
      .itemList()
      .filter(({ level, ref }) => level === 2 && ref === building.id);
    const created = await this.#dialogs.openDialog(ErstellerPage, {
      typ: assessed.zb_typ ?? '',
      katids: categories.map(({ id }) => id),
      geschosse: isRoom ? groups : [],
      gebid: Number(building.id),
      objekt_id: assessed.objekt_id,
      farbe: 'bs',
    });
    if (!created?.elementid) return;
    const { elementid, katname = '', katid, geschossid, geschossObjekt } = created;
    const element = created.neueElementObjekt as TreeNode;
    const group = isRoom
      ? (groups.find(({ id }) => id === geschossid) ?? (geschossObjekt as TreeNode))
      : categoryNode(katname, katid, Number(building.id));
    await this.#overlays.stored(async () => {
      await this.#join(assessed, [elementid]);
      await addElement(this.#walk, { element, group }, this.#text('GENERAL.FM.nobuilding'));
    });
  }

  async #join({ zb_id }: Assessed, ids: readonly number[]): Promise<void> {
    if (!(await assess(this.#db, zb_id, ids))) throw new Error(this.#text('REGISTER.norecord'));
  }

  #text(key: string): string {
    return this.#translate.instant(key);
  }
}
