import { Component, computed, inject, type OnInit } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { clipboardOutline, imagesOutline, warningOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/bar/bar-button.component';
import { DbService } from '../../services/db/db.service';
import { categoryIds } from '../../services/evaluation/checks/selection';
import { confirmActivity } from '../../services/evaluation/counts/status';
import { treeTexts } from '../../services/evaluation/tree/element-tree';
import type { TreeNode } from '../../services/evaluation/tree/tree-node';
import { CategorySteps } from '../../services/evaluation/walk/category-steps';
import { elementsIn } from '../../services/evaluation/walk/element-check';
import { ElementWalk } from '../../services/evaluation/walk/element-walk';
import { Walk } from '../../services/evaluation/walk/walk';
import { OverlaysService } from '../../services/screen/overlays.service';
import { ParametersService } from '../../services/state/parameters.service';
import { ElementFrameComponent } from '../evaluation/element-frame.component';
import { NewElements } from '../evaluation/new-elements/new-elements';
import { OpenedCheck } from '../evaluation/opened-check';
import { CategoryBoxesComponent } from '../evaluation/questions/category-boxes.component';
import { QuestionDialogs } from '../evaluation/questions/question-dialogs';
import { ShownDefects } from '../evaluation/shown-defects';
import { ShownMeasures } from '../evaluation/shown-measures';
import { TreeMenuComponent } from '../evaluation/tree-menu.component';
import { MENUS } from '../menu/menu-head.component';
import { ZbElements } from './elements/zb-elements';
import { type Assessment, assessmentCheck, loadZB } from './zb-check';
import { ZbPhotos } from './zb-photos';

addIcons({ clipboardOutline, imagesOutline, warningOutline });

/** What to say until an element is chosen. */
const NONE = {
  objekt: 'GENERAL.FM.pleaseselectobject',
  gebaeude: 'GENERAL.FM.plaseselectbuilding',
  raum: 'GENERAL.FM.pleaseselectroom',
  anlage: 'ANLAGEN.plaseselectunit',
};

/** The evaluation of a condition assessment: of an object, its buildings, rooms or installations. */
@Component({
  selector: 'app-zb-bewertung',
  imports: [
    BarButtonComponent,
    CategoryBoxesComponent,
    ElementFrameComponent,
    TranslatePipe,
    TreeMenuComponent,
  ],
  templateUrl: './zb-bewertung.page.html',
  providers: [
    CategorySteps,
    ElementWalk,
    NewElements,
    { provide: Walk, useExisting: ElementWalk },
    OpenedCheck,
    QuestionDialogs,
    ShownDefects,
    ShownMeasures,
    ZbElements,
    ZbPhotos,
  ],
})
export class ZbBewertungPage implements OnInit {
  protected readonly categories = inject(CategorySteps);
  protected readonly defects = inject(ShownDefects);
  protected readonly elements = inject(ZbElements);
  protected readonly measures = inject(ShownMeasures);
  protected readonly opened = inject<OpenedCheck<Assessment>>(OpenedCheck);
  protected readonly photos = inject(ZbPhotos);
  protected readonly walk = inject(ElementWalk);
  private readonly db = inject(DbService);
  private readonly overlays = inject(OverlaysService);
  private readonly translate = inject(TranslateService);

  /** The form of an installation waits below. */
  protected readonly ausda = inject(ParametersService).getParam('ausda') ?? false;
  protected readonly typ = computed(() => this.opened.check()?.typ ?? 'objekt');
  /** Rooms and installations are chosen one by one. */
  protected readonly chosen = computed(() => ['raum', 'anlage'].includes(this.typ()));
  protected readonly menutitel = computed(() => MENUS[this.typ()]!.titel);
  protected readonly none = computed(() => {
    const empty = this.chosen() && !elementsIn(this.walk.itemList()).length;
    return empty ? 'CHECK.noelements' : NONE[this.typ()];
  });

  async ngOnInit(): Promise<void> {
    await this.opened.open({
      record: 'zustandsbewertung',
      read: loadZB,
      show: (check) => this.show(check),
      confirm: (db, { row }, confirmed) => confirmActivity(db, row.akt_id, confirmed),
    });
  }

  protected select(node: TreeNode): void {
    this.opened.menuOpen.set(false);
    this.categories.restart();
    void this.overlays.stored(() => this.walk.fragenladen(node));
  }

  private async show(check: Assessment): Promise<void> {
    await this.categories.open(this.db, categoryIds(check.categories), check.asked);
    // one template serves many kinds of rooms or installations, whose questions read alike
    const katref = ({ tech_id }: TreeNode, header: { cat_last: string }) =>
      this.categories.katref(header, tech_id);
    await this.walk.open(assessmentCheck(check, treeTexts(this.translate), katref));
    // there is nothing to choose
    if (check.typ === 'objekt' && !this.walk.shown())
      await this.walk.fragenladen(this.walk.itemList()[0]);
  }
}
