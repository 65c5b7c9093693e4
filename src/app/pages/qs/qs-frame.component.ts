import { Component, inject, input, type OnInit, output, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import type { CategoryNode } from '../../services/evaluation/categories/category-list';
import { CategoryWalk } from '../../services/evaluation/categories/category-walk';
import type { Part } from '../../services/evaluation/checks/parts';
import { Walk } from '../../services/evaluation/walk/walk';
import { EvaluationFrameComponent } from '../evaluation/evaluation-frame.component';
import { OpenedCheck } from '../evaluation/opened-check';
import type { Aktion } from '../evaluation/questions/actions';
import { CategoryBoxesComponent } from '../evaluation/questions/category-boxes.component';
import { QuestionDialogs } from '../evaluation/questions/question-dialogs';
import { ShownQuestionsComponent } from '../evaluation/questions/shown-questions.component';
import { SideMenuComponent } from '../menu/side-menu.component';
import type { AskedPart } from './qs-asking';
import { type ServiceCheck, serviceCheckOpening } from './qs-check';

/** What the pages of a service check provide that go by categories. */
export const QS_PROVIDERS = [
  CategoryWalk,
  { provide: Walk, useExisting: CategoryWalk },
  OpenedCheck,
  QuestionDialogs,
];

/**
 * A service check category by category: where the user is, and the questions there. What a page shows
 * between these two is the content.
 */
@Component({
  selector: 'qs-frame',
  imports: [
    CategoryBoxesComponent,
    EvaluationFrameComponent,
    ShownQuestionsComponent,
    SideMenuComponent,
    TranslatePipe,
  ],
  template: `
    <evaluation-frame
      page="QsListePage"
      [titel]="titel()"
      [menutitel]="'GENERAL.GENERAL.categories' | translate"
      [name]="opened.check()?.name ?? ''"
      [switches]="opened.bestaetigt() === undefined"
      [bestaetigt]="opened.bestaetigt()"
      [(menuOpen)]="opened.menuOpen"
      (bestaetigen)="opened.bestaetigen($event)"
    >
      @if (opened.check() && asking(); as asking) {
        <category-boxes [categories]="walk" />
        <ng-content />
        <shown-questions
          class="column"
          [fehlercheck]="asking.fehlercheck"
          [jein]="asking.rule.jein"
          [ohnenull]="asking.ohnenull"
          [variant]="asking.variant"
          [mnmodulaktiv]="true"
          [qsfotobemerkungverpflichten]="asking.rule.qsfotobemerkungverpflichten"
          [relevant]="!!asking.relevant"
          [relevant_text]="asking.relevant_text ?? ''"
          [relevant_color]="asking.relevant_color ?? ''"
          (do)="do.emit($event)"
        />
      }
      <ng-content select="bar-button" ngProjectAs="bar-button" />
      @if (opened.menuDrawn()) {
        <side-menu
          menu
          typ="kategorie"
          [nodes]="walk.itemList()"
          [current]="walk.shown()?.node"
          [isPart]="isAsked"
          [folds]="['one']"
          [searchUnfolds]="false"
          (choose)="select($event)"
        />
      }
    </evaluation-frame>
  `,
  styles: `
    shown-questions {
      display: block;
      max-width: 800px;
    }
  `,
})
export class QsFrameComponent implements OnInit {
  protected readonly opened = inject<OpenedCheck<ServiceCheck>>(OpenedCheck);
  protected readonly walk = inject(CategoryWalk);

  readonly titel = input('');
  /** What an activity confirms; it knows no questionnaires. */
  readonly part = input<Part>();
  readonly describe = input.required<(check: ServiceCheck) => AskedPart | Promise<AskedPart>>();

  readonly do = output<Aktion>();

  protected readonly asking = signal<AskedPart | undefined>(undefined);

  async ngOnInit(): Promise<void> {
    await this.opened.open(
      serviceCheckOpening(this.part(), async (check) => {
        const asking = await this.describe()(check);
        await this.walk.open(asking);
        this.asking.set(asking);
      }),
    );
  }

  protected readonly isAsked = ({ level }: CategoryNode) => level === 3;

  protected select(node: CategoryNode): void {
    this.opened.menuOpen.set(false);
    void this.walk.fragenladen(node);
  }
}
