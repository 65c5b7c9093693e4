import {
  afterRenderEffect,
  Component,
  computed,
  ElementRef,
  inject,
  input,
  model,
  output,
  viewChild,
} from '@angular/core';
import { IonToolbar } from '@ionic/angular';

import { ModuleSwitchComponent } from '../../components/modules/module-switch.component';
import { type Shown, shownPart, Walk } from '../../services/evaluation/walk/walk';
import { log } from '../../services/log';
import { ConfirmSwitchComponent } from '../menu/confirm-switch.component';
import { MenuPaneComponent } from '../menu/menu-pane.component';

const elementOf = (shown?: Shown) => `${shown?.evaluated.itemtyp} ${shown?.evaluated.itemref}`;

/**
 * The page of an evaluation: the questions, its side menu, and a footer with the name of the check or,
 * where an activity wants it, the switch that confirms that.
 */
@Component({
  selector: 'evaluation-frame',
  imports: [ConfirmSwitchComponent, IonToolbar, MenuPaneComponent, ModuleSwitchComponent],
  template: `
    <menu-pane
      [farbe]="farbe()"
      [parent]="bestaetigt() === undefined ? page() : 'AktListePage'"
      [titel]="titel()"
      [menutitel]="menutitel()"
      [leave]="leave"
      [(open)]="menuOpen"
    >
      <ng-content />
      <ion-toolbar main>
        <div class="bar">
          @if (bestaetigt() === undefined) {
            <strong>{{ name() }}</strong>
          } @else {
            <confirm-switch [confirmed]="bestaetigt()!" (confirm)="bestaetigen.emit($event)" />
          }
          <ng-content select="bar-button" />
          @if (switches()) {
            <module-switch [page]="page()" [leave]="leave" />
          }
        </div>
      </ion-toolbar>
      <ng-content select="[menu]" ngProjectAs="[menu]" />
    </menu-pane>
  `,
  styles: `
    .bar {
      display: flex;
      align-items: center;
      gap: 8px;
    }
    .bar:has(confirm-switch) {
      flex-wrap: wrap;
    }
    /* As wide as its longest word, where the buttons leave it that much. */
    strong {
      display: -webkit-box;
      flex: 3 1 auto;
      width: min-content;
      min-width: 0;
      overflow: hidden;
      padding-inline-start: 8px;
      font-size: min(1rem, max(15px, 4.2vw));
      line-height: 1.15;
      -webkit-box-orient: vertical;
      -webkit-line-clamp: 3;
      overflow-wrap: break-word;
      hyphens: auto;
    }
    confirm-switch {
      flex: 3 1 0;
      min-width: min-content;
      margin-inline-start: 8px;
    }
  `,
})
export class EvaluationFrameComponent {
  private readonly walk = inject(Walk);

  readonly titel = input('');
  readonly menutitel = input('');
  /** That of the check. */
  readonly name = input('');
  /** Route of the module. */
  readonly page = input.required<string>();
  /** Whether the check's activity is confirmed; nothing for a check without one. */
  readonly bestaetigt = input<boolean>();
  /** That of the module. */
  readonly farbe = input('qs');
  /** The user may go on to another module from here. */
  readonly switches = input(true);
  readonly menuOpen = model(false);

  /** The user wants the other state. */
  readonly bestaetigen = output<boolean>();

  private readonly pane = viewChild.required(MenuPaneComponent);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  constructor() {
    let before: Shown | undefined;
    const shown = computed(() => this.walk.shown(), {
      equal: (a, b) => shownPart(a) === shownPart(b),
    });
    afterRenderEffect(() => {
      const now = shown();
      if (before && elementOf(before) === elementOf(now)) this.toQuestions();
      else if (before) this.pane().toTop();
      before = now;
    });
  }

  /**
   * Other questions of the same element begin at the first one. What stays in view above them does so,
   * and the arrow that was tapped keeps its place under the thumb.
   */
  private toQuestions(): void {
    const questions = this.host.querySelector<HTMLElement>('shown-questions');
    const rows = [...this.host.querySelectorAll('.stays')].map((row) =>
      row.getBoundingClientRect(),
    );
    if (!questions || !rows.length) return;
    const content = this.host.querySelector('ion-content')!;
    // a few questions would let go of the rows
    const height = rows.reduce((left, row) => left - row.height, content.clientHeight);
    questions.style.minHeight = `${height}px`;
    const hidden = rows.at(-1)!.bottom - questions.getBoundingClientRect().top;
    if (hidden > 0) void content.scrollByPoint(0, -hidden, 0);
  }

  /** What stands in a field that still has the focus is stored first. */
  protected readonly leave = async (): Promise<void> => {
    (document.activeElement as HTMLElement | null)?.blur();
    // blank rows that stay behind do no harm
    await this.walk.lastItemReinigen().catch((error) => log('lastItemReinigen', error));
  };
}
