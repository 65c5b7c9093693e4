import { Component, computed, inject, input, type OnInit, output } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { confirmActivity } from '../../services/evaluation/counts/status';
import { type TreeTexts, treeTexts } from '../../services/evaluation/tree/element-tree';
import type { TreeNode } from '../../services/evaluation/tree/tree-node';
import { type ElementCheck, elementsIn } from '../../services/evaluation/walk/element-check';
import { ElementWalk } from '../../services/evaluation/walk/element-walk';
import { Walk } from '../../services/evaluation/walk/walk';
import { OverlaysService } from '../../services/screen/overlays.service';
import { ElementFrameComponent } from '../evaluation/element-frame.component';
import { NewElements } from '../evaluation/new-elements/new-elements';
import { OpenedCheck } from '../evaluation/opened-check';
import type { FrageAktion } from '../evaluation/questions/actions';
import { QuestionDialogs } from '../evaluation/questions/question-dialogs';
import { ShownDefects } from '../evaluation/shown-defects';
import { ShownMeasures } from '../evaluation/shown-measures';
import { TreeMenuComponent } from '../evaluation/tree-menu.component';
import { QcElements } from './elements/qc-elements';
import { loadQC, type QuickCheck } from './qc-check';
import { QcFaults } from './qc-faults';

/** What the two evaluation pages of quick checks provide. */
export const QC_PROVIDERS = [
  ElementWalk,
  NewElements,
  { provide: Walk, useExisting: ElementWalk },
  OpenedCheck,
  QcElements,
  QcFaults,
  QuestionDialogs,
  ShownDefects,
  ShownMeasures,
];

/**
 * The evaluation of a quick check: its elements in the side menu, the one in hand, and its questions.
 * What a page shows between these two is the content.
 */
@Component({
  selector: 'qc-frame',
  imports: [ElementFrameComponent, TranslatePipe, TreeMenuComponent],
  templateUrl: './qc-frame.component.html',
})
export class QcFrameComponent implements OnInit {
  protected readonly elements = inject(QcElements);
  readonly opened = inject<OpenedCheck<QuickCheck>>(OpenedCheck);
  protected readonly faults = inject(QcFaults);
  protected readonly measures = inject(ShownMeasures);
  private readonly overlays = inject(OverlaysService);
  private readonly translate = inject(TranslateService);
  private readonly walk = inject(ElementWalk);

  /** What the check has of its own on this page. */
  readonly describe =
    input.required<(check: QuickCheck, texts: TreeTexts) => Promise<ElementCheck>>();
  /** Elements of the object can join the check. */
  readonly joins = input(false);

  /** The user has chosen another element in the menu. */
  readonly choose = output();

  /** Not all elements of the object take part, nor a sample of them. */
  protected readonly chosen = computed(() => this.joins() && !this.opened.check()?.maxanzahl);
  protected readonly isRoom = computed(() => this.opened.check()?.row.typ === 'raum');
  /** Until an element is chosen. */
  protected readonly none = computed(() => {
    const empty = this.chosen() && !elementsIn(this.walk.itemList()).length;
    if (empty) return 'CHECK.noelements';
    return this.isRoom() ? 'CHECK.bew_message1' : 'CHECK.bew_message2';
  });

  async ngOnInit(): Promise<void> {
    await this.opened.open({
      record: 'quickcheck',
      read: loadQC,
      show: async (check) =>
        this.walk.open(await this.describe()(check, treeTexts(this.translate))),
      confirm: (db, { akt_id }, confirmed) => confirmActivity(db, akt_id, confirmed),
    });
  }

  protected select(node: TreeNode): void {
    this.opened.menuOpen.set(false);
    this.choose.emit();
    void this.overlays.stored(() => this.walk.fragenladen(node));
  }

  protected find({ funktion, frage }: FrageAktion): void {
    if (funktion === 'mn') void this.measures.mnCreate(frage);
    else void this.faults.stoCreate(frage);
  }
}
