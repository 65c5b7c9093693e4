import {
  Component,
  computed,
  effect,
  ElementRef,
  inject,
  input,
  output,
  viewChild,
} from '@angular/core';

import type { Level } from '../../services/evaluation/answers/levels';
import { isSame } from '../../services/evaluation/tree/nodes';
import { ElementWalk } from '../../services/evaluation/walk/element-walk';
import { EvaluationFrameComponent } from './evaluation-frame.component';
import { OpenedCheck } from './opened-check';
import type { Aktion, FrageAktion } from './questions/actions';
import { QuestionDialogs } from './questions/question-dialogs';
import { ShownQuestionsComponent } from './questions/shown-questions.component';

/**
 * The page of an evaluation of elements: the one in hand, and its questions. What a page shows between
 * these two is the content; `menu` and `bar-button` go where they belong.
 */
@Component({
  selector: 'element-frame',
  imports: [EvaluationFrameComponent, ShownQuestionsComponent],
  template: `
    <evaluation-frame
      [page]="page()"
      [farbe]="farbe()"
      [titel]="titel()"
      [menutitel]="menutitel()"
      [name]="opened.check()?.name ?? ''"
      [switches]="switches()"
      [bestaetigt]="opened.bestaetigt()"
      [(menuOpen)]="opened.menuOpen"
      (bestaetigen)="opened.bestaetigen($event)"
    >
      @if (opened.check()) {
        @if (kategorie(); as element) {
          <div #row class="element stays">
            <span class="marker" [class]="element.cls"></span>
            <h2>{{ element.name }}</h2>
          </div>
          <ng-content />
          <!-- a tap that comes too early would rate the element before -->
          <shown-questions
            class="column"
            [inert]="walk.loading()"
            [fehlercheck]="fehlercheck()"
            [jein]="jein()"
            [ohnenull]="ohnenull()"
            [variant]="variant()"
            [sto]="sto()"
            [mnmodulaktiv]="mnmodulaktiv()"
            (do)="fragenaktionen($event)"
          />
        } @else {
          <div class="empty">
            <h2>{{ none() }}</h2>
          </div>
        }
      }
      <ng-content select="bar-button" ngProjectAs="bar-button" />
      <ng-content select="[menu]" ngProjectAs="[menu]" />
    </evaluation-frame>
  `,
  styleUrl: './element-frame.component.css',
})
export class ElementFrameComponent {
  protected readonly opened = inject(OpenedCheck);
  protected readonly walk = inject(ElementWalk);
  private readonly dialogs = inject(QuestionDialogs);

  readonly titel = input('');
  readonly menutitel = input('');
  /** What to say until an element is chosen. */
  readonly none = input('');
  /** Route of the module. */
  readonly page = input.required<string>();
  /** That of the module. */
  readonly farbe = input('qs');
  /** The user may go on to another module from here. */
  readonly switches = input(true);

  // how questions are answered
  readonly fehlercheck = input(false);
  readonly jein = input(false);
  readonly ohnenull = input(0);
  readonly variant = input<readonly Level[]>([]);
  /** Questions offer faults and measures. */
  readonly sto = input(false);
  readonly mnmodulaktiv = input(false);

  /** The user wants a measure or a fault for a question. */
  readonly find = output<FrageAktion>();

  /** The element in hand, in its present colour. */
  protected readonly kategorie = computed(() => {
    const node = this.walk.shown()?.node;
    return this.walk.itemList().find((each) => isSame(each, node));
  });

  private readonly row = viewChild<ElementRef<HTMLElement>>('row');

  constructor() {
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // the row of the category stays in view too, right below this one
    effect((onCleanup) => {
      const row = this.row()?.nativeElement;
      const category = host.querySelector<HTMLElement>('cat-box.stays');
      if (!row || !category) return;
      const resized = new ResizeObserver(() => (category.style.top = `${row.offsetHeight}px`));
      resized.observe(row);
      onCleanup(() => resized.disconnect());
    });
  }

  protected fragenaktionen(aktion: Aktion): void {
    if (aktion.funktion === 'mn' || aktion.funktion === 'sto') this.find.emit(aktion);
    else void this.dialogs.fragenaktionen(aktion);
  }
}
