import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DialogService } from '../../../components/dialog/dialog.service';
import { loadCategories } from '../../../components/places/category-tree';
import { DbService } from '../../../services/db/db.service';
import type { Row } from '../../../services/db/schema';
import { assess } from '../../../services/evaluation/checks/assessed';
import { treeTexts } from '../../../services/evaluation/tree/element-tree';
import type { TreeNode } from '../../../services/evaluation/tree/tree-node';
import { CategorySteps } from '../../../services/evaluation/walk/category-steps';
import { elementsIn } from '../../../services/evaluation/walk/element-check';
import { ElementWalk } from '../../../services/evaluation/walk/element-walk';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { ConfigurationService } from '../../../services/state/configuration.service';
import { NewElements } from '../../evaluation/new-elements/new-elements';
import { loadZB, readTree } from '../zb-check';
import { ZbAuswahlhelperPage } from './zb-auswahlhelper.page';

/** An assessment of rooms or installations. */
type Assessed = Pick<Row<'vrk_zustandsbewertung'>, 'zb_id' | 'zb_typ' | 'objekt_id'>;

/** Rooms and installations that join a condition assessment while it is walked through. */
@Injectable()
export class ZbElements {
  readonly #categories = inject(CategorySteps);
  readonly #configuration = inject(ConfigurationService);
  readonly #db = inject(DbService);
  readonly #dialogs = inject(DialogService);
  readonly #elements = inject(NewElements);
  readonly #overlays = inject(OverlaysService);
  readonly #translate = inject(TranslateService);
  readonly #walk = inject(ElementWalk);

  /** Others of the object take part too, and the first of them is shown. */
  async getElement({ zb_id, zb_typ, objekt_id }: Assessed): Promise<void> {
    const chosen = await this.#dialogs.openDialog(ZbAuswahlhelperPage, {
      typ: zb_typ ?? '',
      objekt_id,
      gebid: this.#elements.building(),
      aktuelle_ids: elementsIn(this.#walk.itemList()).map(({ id }) => id),
    });
    const ids = chosen?.itemList ?? [];
    if (!ids.length) return;
    await this.#overlays.storing(async () => {
      await this.#join(zb_id, ids);
      const assessment = (await loadZB(this.#db, zb_id))!;
      const nodes = await readTree(this.#db, assessment, treeTexts(this.#translate));
      await this.#walk.changeTree(() => nodes);
      const first = elementsIn(nodes).find(({ id }) => id === ids[0]);
      if (!first) return;
      this.#categories.restart();
      await this.#walk.fragenladen(first);
    });
  }

  /** A new element in a building. */
  async createElement({ zb_id, zb_typ, objekt_id }: Assessed, building: TreeNode): Promise<void> {
    const typ = zb_typ ?? '';
    const root = typ === 'raum' ? 'techstruktur_din277_id' : 'techstruktur_din276_id';
    const id = Number.parseInt(this.#configuration.getConfvalue(root)) || 0;
    const katids = (await loadCategories(this.#db, id)).map((category) => category.id);
    const join = async (element: number) => {
      await this.#join(zb_id, [element]);
      this.#categories.restart();
    };
    await this.#elements.create({ typ, objekt_id, katids, join, farbe: 'bs' }, building);
  }

  async #join(zb_id: number, ids: readonly number[]): Promise<void> {
    if (!(await assess(this.#db, zb_id, ids))) throw new Error(this.#text('REGISTER.norecord'));
  }

  #text(key: string): string {
    return this.#translate.instant(key);
  }
}
