import { Component, computed, inject, input, type OnInit, output } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { clipboardOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../../components/bar/bar-button.component';
import { DbService } from '../../../services/db/db.service';
import { readLevels } from '../../../services/evaluation/answers/levels';
import { treeTexts } from '../../../services/evaluation/tree/element-tree';
import type { TreeNode } from '../../../services/evaluation/tree/tree-node';
import { ElementWalk } from '../../../services/evaluation/walk/element-walk';
import { Walk } from '../../../services/evaluation/walk/walk';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { ElementFrameComponent } from '../../evaluation/element-frame.component';
import { MainRemarkComponent } from '../../evaluation/main-remark.component';
import { NewElements } from '../../evaluation/new-elements/new-elements';
import { OpenedCheck } from '../../evaluation/opened-check';
import { QuestionDialogs } from '../../evaluation/questions/question-dialogs';
import { ShownMeasures } from '../../evaluation/shown-measures';
import { TreeMenuComponent } from '../../evaluation/tree-menu.component';
import { type ServiceCheck, serviceCheckOpening } from '../qs-check';
import { categoriesOf, type RatingKind, ratingOf } from './qs-ratings';

addIcons({ clipboardOutline });

/** What the pages of these parts of a service check provide. */
export const RATING_PROVIDERS = [
  ElementWalk,
  { provide: Walk, useExisting: ElementWalk },
  NewElements,
  OpenedCheck,
  QuestionDialogs,
  ShownMeasures,
];

const PAGES = {
  rb: {
    part: 'rb',
    titel: 'QS.type3',
    menutitel: 'GENERAL.FM.rooms',
    none: 'QS.bew_message1',
    tree: 'raum',
    folds: ['one', 'any'],
    typ: 'raum',
  },
  tb: {
    part: 'bb',
    titel: 'QS.type2',
    menutitel: 'ANLAGEN.unitscomponents',
    none: 'QS.bew_message2',
    tree: 'technik',
    folds: ['one', 'one'],
    typ: 'anlage',
  },
} as const;

/** The rooms of a service check, or its installations with their components, one after the other. */
@Component({
  selector: 'qs-rating-frame',
  imports: [
    BarButtonComponent,
    ElementFrameComponent,
    MainRemarkComponent,
    TranslatePipe,
    TreeMenuComponent,
  ],
  templateUrl: './qs-rating-frame.component.html',
  styles: `
    .element {
      display: flex;
      align-items: center;
    }
    main-remark {
      flex: 1;
    }
    bar-button {
      flex: none;
      padding: 8px 8px 0 0;
    }
    p {
      padding: 0 16px;
    }
  `,
})
export class QsRatingFrameComponent implements OnInit {
  protected readonly measures = inject(ShownMeasures);
  protected readonly opened = inject<OpenedCheck<ServiceCheck>>(OpenedCheck);
  protected readonly walk = inject(ElementWalk);
  private readonly db = inject(DbService);
  private readonly elements = inject(NewElements);
  private readonly overlays = inject(OverlaysService);
  private readonly translate = inject(TranslateService);

  readonly typ = input.required<RatingKind>();

  /** The user wants a new component of this installation. */
  readonly addComponent = output<TreeNode>();

  protected readonly page = computed(() => PAGES[this.typ()]);
  protected readonly variant = computed(() => readLevels(this.opened.check()?.row.stufen));

  async ngOnInit(): Promise<void> {
    const texts = treeTexts(this.translate);
    await this.opened.open(
      serviceCheckOpening(this.page().part, async (check) => {
        const rating = await ratingOf(this.db, this.typ(), check, texts);
        if (!rating) throw new Error(this.translate.instant('CHECK.gone'));
        await this.walk.open(rating);
      }),
    );
  }

  protected select(node: TreeNode): void {
    this.opened.menuOpen.set(false);
    void this.overlays.stored(() => this.walk.fragenladen(node));
  }

  protected createElement(node: TreeNode): void {
    if (node.itemtyp) return this.addComponent.emit(node);
    const check = this.opened.check()!;
    const { typ } = this.page();
    const katids = categoriesOf(check, this.typ());
    void this.elements.create({ typ, objekt_id: check.objekt_id, katids }, node);
  }
}
