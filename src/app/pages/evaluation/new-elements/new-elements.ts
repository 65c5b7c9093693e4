import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DialogService } from '../../../components/dialog/dialog.service';
import { DbService } from '../../../services/db/db.service';
import { floorOf } from '../../../services/evaluation/tree/element-tree';
import { around, filed, without } from '../../../services/evaluation/tree/nodes';
import { categoryNode, type TreeNode } from '../../../services/evaluation/tree/tree-node';
import { ElementWalk } from '../../../services/evaluation/walk/element-walk';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { ErstellerPage } from './ersteller.page';

interface Wanted {
  /** "raum" or "anlage". */
  readonly typ: string;
  readonly objekt_id: number;
  /** The categories that it can have. */
  readonly katids: readonly number[];
  /** Stores that it takes part, where that doesn't go without saying. */
  readonly join?: (id: number) => Promise<unknown>;
  /** Of the dialog. */
  readonly farbe?: string;
}

/** Rooms and installations that join a check while it is walked through. */
@Injectable()
export class NewElements {
  readonly #db = inject(DbService);
  readonly #dialogs = inject(DialogService);
  readonly #overlays = inject(OverlaysService);
  readonly #translate = inject(TranslateService);
  readonly #walk = inject(ElementWalk);

  /** The building where the user is, or where the node lies: the next one is most likely there too. */
  building(node: TreeNode | undefined = this.#walk.shown()?.node): number {
    return Number(around(this.#walk.itemList(), node).at(0)?.id ?? 0);
  }

  /** Has the user make one in the building. */
  async create(
    { typ, objekt_id, katids, join, farbe = 'qs' }: Wanted,
    building: TreeNode,
  ): Promise<void> {
    const created = await this.#dialogs.openDialog(ErstellerPage, {
      typ,
      katids,
      geschosse: this.#walk
        .itemList()
        .filter(({ level, ref }) => level === 2 && ref === building.id),
      gebid: building.id,
      objekt_id,
      farbe,
    });
    const element = created?.neueElementObjekt;
    if (!created || !element?.id) return;
    await this.#overlays.stored(async () => {
      await join?.(element.id);
      await this.add(element, created.katname);
    });
  }

  /** Puts it where it belongs in the tree, in the place of an old one if there is one, and shows it. */
  async add(element: TreeNode, katname = '', old?: TreeNode): Promise<void> {
    const group =
      element.itemtyp === 'raum_id'
        ? await floorOf(this.#db, element)
        : categoryNode(katname, element.tech_id, element.app ?? 0);
    const nobuilding = this.#translate.instant('GENERAL.FM.nobuilding');
    let leaf = element;
    await this.#walk.changeTree((nodes) => {
      const added = filed(nodes, element, group, nobuilding);
      leaf = added.element;
      return old ? without(added.nodes, old) : added.nodes;
    });
    await this.#walk.fragenladen(leaf);
  }
}
