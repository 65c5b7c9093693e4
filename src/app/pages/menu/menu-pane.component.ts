import {
  afterRenderEffect,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  linkedSignal,
  model,
  signal,
} from '@angular/core';
import { IonButton, IonButtons, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { listOutline } from 'ionicons/icons';

import { DialogFrameComponent } from '../../components/dialog/dialog-frame.component';
import { Back } from '../../services/back/back.service';
import type { Layer } from '../../services/back/layer';

addIcons({ listOutline });

const WIDE = '(min-width: 900px)';

/**
 * The page of something that is worked through part by part: the part in hand, and a menu with all of
 * them. On wide screens the menu stands beside the content, else a button brings it.
 *
 *     <menu-pane parent="AktListePage" [titel]="name()" menutitel="Räume" [(open)]="menu">
 *       <ng-container head>…buttons of the title bar…</ng-container>
 *       …content…
 *       <ion-toolbar main>…</ion-toolbar>
 *       <side-menu menu … />
 *     </menu-pane>
 */
@Component({
  selector: 'menu-pane',
  imports: [DialogFrameComponent, IonButton, IonButtons, IonIcon, TranslatePipe],
  template: `
    <div class="page" [attr.inert]="over() ? '' : null">
      <dialog-frame [titel]="titel()" [farbe]="farbe()" (back)="steps.close(page)">
        <ion-buttons slot="end">
          <ng-content select="[head]" />
          @if (menutitel() && !wide()) {
            <ion-button [attr.aria-label]="menutitel()" (click)="open.set(true)">
              <ion-icon slot="icon-only" name="list-outline" />
            </ion-button>
          }
        </ion-buttons>
        <ng-content />
        <div footer><ng-content select="[main]" /></div>
      </dialog-frame>
    </div>
    @if (menutitel()) {
      @if (over()) {
        <button
          type="button"
          class="shade"
          [attr.aria-label]="'GENERAL.BUTTONS.close' | translate"
          (click)="open.set(false)"
        ></button>
      }
      <aside
        tabindex="-1"
        [class.open]="open() || wide()"
        [attr.inert]="open() || wide() ? null : ''"
        [attr.aria-label]="menutitel()"
      >
        <ng-content select="[menu]" />
      </aside>
    }
  `,
  styles: `
    :host {
      position: absolute;
      inset: 0;
      display: flex;
      overflow: hidden;
      /* what has the focus in the closed menu would scroll the page sideways */
      overflow: clip;
    }
    .page {
      position: relative;
      display: flex;
      flex: 1;
      flex-direction: column;
      min-width: 0;
    }
    .shade {
      position: absolute;
      inset: 0;
      z-index: 20;
      border: 0;
      background: rgb(0 0 0 / 45%);
    }
    aside {
      --ion-safe-area-left: 0px;
      --ion-safe-area-right: 0px;
      position: absolute;
      inset: 0 0 0 auto;
      z-index: 21;
      display: flex;
      flex-direction: column;
      box-sizing: border-box;
      width: min(86%, 380px + var(--edge-right));
      padding-top: var(--ion-safe-area-top, 0);
      padding-inline-end: var(--edge-right);
      outline: none;
      background: var(--surface);
      transform: translateX(100%);
      transition: transform 0.2s;
    }
    aside.open {
      transform: none;
    }
    @media (min-width: 900px) {
      .page:not(:last-child) {
        --edge-right: 0px;
        --ion-safe-area-right: 0px;
      }
      aside {
        position: static;
        border-inline-start: 1px solid var(--ion-border-color);
      }
    }
    @media (prefers-reduced-motion: reduce) {
      aside {
        transition: none;
      }
    }
  `,
})
export class MenuPaneComponent {
  readonly titel = input('');
  readonly farbe = input('dark');
  /** Route of the list that leads here. */
  readonly parent = input.required<string>();
  /** What the menu lists; without it there is none. */
  readonly menutitel = input('');
  /** The menu lies over the content; a wide screen has it in any case. */
  readonly open = model(false);
  /** Does the content hold what is stored nowhere else? Its user is asked before the page closes. */
  readonly unsaved = input((): boolean => false);
  /** What is to become of that, if the content asks by itself: see `Layer`. */
  readonly settle = input<Layer['settle']>();
  /** What has to end before the page closes. */
  readonly leave = input((): unknown => undefined);

  protected readonly steps = inject(Back);
  protected readonly wide = signal(matchMedia(WIDE).matches);
  /** Is the menu there, or was it? One that takes long to draw waits for that. */
  readonly wanted = linkedSignal<boolean, boolean>({
    source: () => this.open() || this.wide(),
    computation: (shown, before) => shown || !!before?.value,
  });
  /** The menu hides the page, which must not hear the keyboard then. */
  protected readonly over = computed(() => !!this.menutitel() && this.open() && !this.wide());
  protected readonly page: Layer = {
    card: inject<ElementRef<Element>>(ElementRef).nativeElement,
    isPage: true,
    close: async () => {
      await this.leave()();
      await this.steps.leavePage(this.parent());
    },
    unsaved: () => this.unsaved()(),
    settle: () => this.settle()?.(),
  };
  private readonly menu: Layer = {
    card: this.page.card,
    escapes: true,
    close: () => this.open.set(false),
  };

  /** For new content. */
  toTop(): void {
    void this.page.card!.querySelector('ion-content')!.scrollToTop();
  }

  constructor() {
    const media = matchMedia(WIDE);
    const turned = () => this.wide.set(media.matches);
    media.addEventListener('change', turned);
    const closed = this.steps.add(this.page);
    inject(DestroyRef).onDestroy(() => {
      media.removeEventListener('change', turned);
      closed();
    });
    effect((onCleanup) => {
      if (this.over()) onCleanup(this.steps.add(this.menu));
    });
    const focus = (part: string) =>
      this.page.card!.querySelector<HTMLElement>(part)!.focus({ preventScroll: true });
    let was = false;
    afterRenderEffect(() => {
      const over = this.over();
      if (over) focus('aside');
      // an open menu stays beside the page when the screen gets wide
      else if (was && !this.open()) focus('ion-title');
      was = over;
    });
  }
}
