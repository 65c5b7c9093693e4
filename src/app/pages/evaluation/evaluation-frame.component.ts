import {
  Component,
  computed,
  effect,
  inject,
  input,
  model,
  output,
  viewChild,
} from '@angular/core';
import { IonIcon, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { checkmarkCircle, ellipseOutline } from 'ionicons/icons';

import { ModuleSwitchComponent } from '../../components/modals/auswahlmodul/module-switch.component';
import { placeOf, Walk } from '../../services/evaluation/walk';
import { log } from '../../services/tools/log';
import { MenuPaneComponent } from '../classes/menu-pane.component';

addIcons({ checkmarkCircle, ellipseOutline });

/**
 * The page of an evaluation: the questions, its side menu, and a footer with the name of the check or,
 * where an activity wants it, the switch that confirms that.
 */
@Component({
  selector: 'evaluation-frame',
  imports: [IonIcon, IonToolbar, MenuPaneComponent, ModuleSwitchComponent, TranslatePipe],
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
            <button
              type="button"
              role="switch"
              [class]="bestaetigt() ? 'gc' : 'rc'"
              [attr.aria-checked]="bestaetigt()"
              (click)="bestaetigen.emit(!bestaetigt())"
            >
              <ion-icon [name]="bestaetigt() ? 'checkmark-circle' : 'ellipse-outline'" />
              {{ (bestaetigt() ? 'ACTIVITIES.approved' : 'ACTIVITIES.confirm') | translate }}
            </button>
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
    strong {
      display: -webkit-box;
      flex: 3 1 0;
      min-width: 0;
      overflow: hidden;
      padding-inline-start: 16px;
      -webkit-box-orient: vertical;
      -webkit-line-clamp: 2;
      overflow-wrap: break-word;
      hyphens: auto;
    }
    button {
      display: flex;
      flex: 3 1 0;
      align-items: center;
      justify-content: center;
      gap: 10px;
      min-height: 56px;
      margin-inline-start: 8px;
      border: 0;
      border-radius: 10px;
      background: var(--status-colour);
      color: var(--status-text);
      font: inherit;
      font-size: 1.125rem;
      font-weight: 700;
    }
    ion-icon {
      font-size: 1.5rem;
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
  private readonly place = computed(() => placeOf(this.walk.shown()));

  constructor() {
    // other questions begin at the top
    let before: string | undefined;
    effect(() => {
      if (before) this.pane().toTop();
      before = this.place();
    });
  }

  /** What stands in a field that still has the focus is stored first. */
  protected readonly leave = async (): Promise<void> => {
    (document.activeElement as HTMLElement | null)?.blur();
    // blank rows that stay behind do no harm
    await this.walk.lastItemReinigen().catch((error) => log('lastItemReinigen', error));
  };
}
