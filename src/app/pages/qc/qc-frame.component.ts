import {
  Component,
  computed,
  effect,
  inject,
  input,
  type OnInit,
  output,
  signal,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import type { Aktion } from '../../components/helpers/fragen/actions';
import { Store } from '../../platform/store';
import { Back } from '../../services/back/back.service';
import { DbService } from '../../services/db/db.service';
import type { ElementCheck } from '../../services/evaluation/element-check';
import { ElementWalk } from '../../services/evaluation/element-walk';
import { isSame } from '../../services/evaluation/nodes';
import { confirmActivity } from '../../services/evaluation/status';
import { Walk } from '../../services/evaluation/walk';
import type { TreeTexts } from '../../services/places/element-tree';
import type { TreeNode } from '../../services/places/tree-node';
import { drawn } from '../../services/tools/drawn';
import { OverlaysService } from '../../services/tools/overlays.service';
import { escapeText } from '../../services/tools/text';
import { sentChecks } from '../../services/transfer/evaluations/sent-checks';
import { onViewEntered } from '../classes/view-entered';
import { EvaluationFrameComponent } from '../evaluation/evaluation-frame.component';
import { QuestionDialogs } from '../evaluation/question-dialogs';
import { ShownQuestionsComponent } from '../evaluation/shown-questions.component';
import { TreeMenuComponent } from '../evaluation/tree-menu.component';
import { loadQC, type QuickCheck } from './qc-check';
import { QcElements } from './qc-elements';
import { QcRecords } from './qc-records';

/** What the two evaluation pages of quick checks provide. */
export const QC_PROVIDERS = [
  ElementWalk,
  { provide: Walk, useExisting: ElementWalk },
  QcElements,
  QcRecords,
  QuestionDialogs,
];

/**
 * The evaluation of a quick check: its elements in the side menu, the one in hand, and its questions.
 * What a page shows between these two is the content.
 */
@Component({
  selector: 'qc-frame',
  imports: [EvaluationFrameComponent, ShownQuestionsComponent, TranslatePipe, TreeMenuComponent],
  templateUrl: './qc-frame.component.html',
  styleUrl: './qc-frame.component.css',
})
export class QcFrameComponent implements OnInit {
  protected readonly elements = inject(QcElements);
  protected readonly records = inject(QcRecords);
  protected readonly walk = inject(ElementWalk);
  private readonly db = inject(DbService);
  private readonly dialogs = inject(QuestionDialogs);
  private readonly overlays = inject(OverlaysService);
  private readonly steps = inject(Back);
  private readonly store = inject(Store);
  private readonly translate = inject(TranslateService);

  /** What the check has of its own on this page. */
  readonly describe =
    input.required<(check: QuickCheck, texts: TreeTexts) => Promise<ElementCheck>>();
  /** Elements of the object can join the check. */
  readonly joins = input(false);

  /** The user has chosen another element in the menu. */
  readonly choose = output();

  readonly check = signal<QuickCheck | undefined>(undefined);
  protected readonly bestaetigt = signal<boolean | undefined>(undefined);
  protected readonly menuOpen = signal(false);
  /** The questions come first. */
  protected readonly menuDrawn = signal(false);

  protected readonly isRoom = computed(() => this.check()?.row.typ === 'raum');
  /** The element in hand, in its present colour. */
  protected readonly kategorie = computed(() => {
    const node = this.walk.shown()?.node;
    return this.walk.itemList().find((each) => isSame(each, node));
  });

  constructor() {
    // an upload in a list over this page may have given its elements other ids
    onViewEntered(() => this.check() && this.loadQC());
    // whoever has chosen, made or exchanged an element wants to see its questions
    const shown = computed(() => this.walk.shown()?.evaluated.itemref);
    effect(() => this.menuOpen.set(!shown() && !!this.check()));
  }

  async ngOnInit(): Promise<void> {
    this.overlays.dowait();
    await this.loadQC().finally(() => this.overlays.stopwait());
  }

  protected select(node: TreeNode): void {
    this.menuOpen.set(false);
    this.choose.emit();
    void this.overlays.stored(() => this.walk.fragenladen(node));
  }

  protected fragenaktionen(aktion: Aktion): void {
    if (aktion.funktion === 'mn') void this.records.mnCreate(aktion.frage);
    else if (aktion.funktion === 'sto') void this.records.stoCreate(aktion.frage);
    else void this.dialogs.fragenaktionen(aktion);
  }

  /** The switch moves when it is stored. */
  protected async bestaetigen(bestaetigt: boolean): Promise<void> {
    const { akt_id } = this.check()!;
    if (await this.overlays.storing(() => confirmActivity(this.db, akt_id, bestaetigt)))
      this.bestaetigt.set(bestaetigt);
  }

  private async loadQC(): Promise<void> {
    const text = (key: string): string => this.translate.instant(key);
    try {
      const id = Number(this.store.get('qid'));
      const check = await loadQC(this.db, id);
      if (!check) throw new Error(text('CHECK.gone'));
      // an activity or the browser's history can still lead here: no answer would go up any more
      if ((await sentChecks(this.db, 'quickcheck')).has(id))
        throw new Error(text('CHECK.LIST.sent'));
      const nobuilding = text('GENERAL.FM.nobuilding');
      const nocategory = text('GENERAL.GENERAL.nocategory');
      await this.walk.open(await this.describe()(check, { nobuilding, nocategory }));
      this.check.set(check);
      this.bestaetigt.set(check.confirmed);
      await drawn();
      this.menuDrawn.set(true);
      await this.records.count();
    } catch (error) {
      await this.overlays.presentAlert(escapeText(error));
      await this.steps.leavePage();
    }
  }
}
