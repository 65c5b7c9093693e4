import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../services/db/db.service';
import { removeFiles } from '../../services/evaluation/answers/attached';
import type { Frage } from '../../services/evaluation/answers/question';
import {
  addDuplicate,
  changeDuplicate,
  nameCategory,
} from '../../services/evaluation/categories/category-changes';
import type { CategoryNode } from '../../services/evaluation/categories/category-list';
import { CategoryWalk } from '../../services/evaluation/categories/category-walk';
import { hideCategory, recordedFor } from '../../services/evaluation/categories/hide-category';
import { Pictures } from '../../services/pictures/pictures.service';
import { OverlaysService } from '../../services/screen/overlays.service';
import { Prompts } from '../../services/screen/prompts.service';
import { categoryLoss } from '../evaluation/questions/category-loss';

const ownName = ({ dname }: CategoryNode) => dname.slice(1, -1);

/** The categories of a service check get names and duplicates, and can be left out. */
@Injectable()
export class QsCategories {
  readonly #db = inject(DbService);
  readonly #overlays = inject(OverlaysService);
  readonly #pictures = inject(Pictures);
  readonly #prompts = inject(Prompts);
  readonly #translate = inject(TranslateService);
  readonly #walk = inject(CategoryWalk);

  /** The name of a category in this check, or that of a duplicate. */
  async setKatName(node: CategoryNode): Promise<void> {
    const isDuplicate = node.komp > 0;
    const texts = isDuplicate
      ? ['QS.editduplicatename', 'QS.addduplicatename', 'QS.duplicatename']
      : ['editcategoryname', 'addcategoryname', 'categoryname'].map(
          (key) => `GENERAL.GENERAL.${key}`,
        );
    const [titel, msg, plzh] = texts.map((key) => this.#text(key));
    const name = await this.#prompts.presentPrompt(titel, msg, plzh, ownName(node));
    if (name === undefined) return;
    const { check } = this.#walk.shown()!.evaluated;
    await this.#overlays.storing(() =>
      this.#walk.change((tx) =>
        isDuplicate
          ? changeDuplicate(tx, node.komp, { name })
          : nameCategory(tx, check, node.id, name),
      ),
    );
  }

  async setDublette(node: CategoryNode): Promise<void> {
    const names = await this.#prompts.presentPrompts(
      this.#text('QS.addduplicate'),
      this.#text('QS.messageduplicate'),
      [
        { plzh: this.#text('QS.duplicatename') },
        { plzh: this.#text('QS.origincategoryname'), value: ownName(node) },
      ],
    );
    if (!names) return;
    const [name, origin] = names;
    const { check } = this.#walk.shown()!.evaluated;
    await this.#overlays.storing(() =>
      this.#walk.change(
        async (tx) => {
          // only blanks take the name of the category away
          if (origin) await nameCategory(tx, check, node.id, origin.trim());
          const fragen = this.#walk.fragenOf(node);
          return addDuplicate(tx, check, node.id, { name: name.trim(), fragen });
        },
        (id) => id,
      ),
    );
  }

  /** After a question was hidden: without any other the category could be left out. */
  async afterHiding({ ref, komp }: Frage): Promise<void> {
    if (!this.#walk.fragenOf({ id: ref, komp }).every(({ disabled }) => disabled)) return;
    const node = this.#walk.itemList().find((each) => each.id === ref && each.komp === komp);
    if (node) await this.confirmDelKat(node, true);
  }

  /** Leaves out a category with its duplicates, or a duplicate: the one that the user was asked about. */
  async confirmDelKat(node: CategoryNode, allHidden = false): Promise<void> {
    const { check } = this.#walk.shown()!.evaluated;
    const question = this.#text(`GENERAL.ALERTS.messagehidecat${allHidden ? '2' : ''}`);
    const sentences = [question, ...(await this.#lostWith(check, node))];
    const titel = this.#text('GENERAL.ALERTS.hidecategorie');
    if (!(await this.#overlays.confirm(sentences.join('<br><br>'), titel))) return;
    await this.#overlays.storing(async () => {
      const detached = await this.#walk.change((tx) =>
        hideCategory(tx, check, this.#walk.itemList(), node),
      );
      await removeFiles(this.#pictures, detached);
    });
  }

  async #lostWith(check: number, node: CategoryNode): Promise<string[]> {
    const nodes = this.#walk.itemList();
    const parts = nodes.filter(
      ({ id, komp }) => id === node.id && (node.komp < 0 || komp === node.komp),
    );
    const recorded = await recordedFor(this.#db, check, nodes, node);
    const fragen = parts.flatMap((part) => this.#walk.fragenOf(part));
    return categoryLoss(this.#translate, fragen, recorded, parts.length - 1);
  }

  #text(key: string, values?: object): string {
    return this.#translate.instant(key, values);
  }
}
