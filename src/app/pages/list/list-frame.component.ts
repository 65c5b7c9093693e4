import { Component, effect, ElementRef, inject, input, output } from '@angular/core';
import { IonToolbar } from '@ionic/angular';

import { DialogFrameComponent } from '../../components/dialog/dialog-frame.component';
import { ModuleSwitchComponent } from '../../components/modules/module-switch.component';
import { Back } from '../../services/back/back.service';
import type { Layer } from '../../services/back/layer';
import { HomeButtonComponent } from './home-button.component';
import { KeptFocusDirective } from './kept-focus.directive';

/**
 * One card of a module's page: title bar, content, bottom bar. Cards lie over one another; one that
 * is covered stays as it was, with what was typed and how far it was scrolled.
 *
 *     <list-frame page="AnListePage" titel="Anlagen" [covered]="…">
 *       <picture-badge head … />
 *       …content…
 *       <ion-toolbar main>…main action…</ion-toolbar>
 *       <bar-button bar … />
 *     </list-frame>
 */
@Component({
  selector: 'list-frame',
  imports: [DialogFrameComponent, HomeButtonComponent, IonToolbar, ModuleSwitchComponent],
  template: `
    <dialog-frame
      [titel]="titel()"
      [farbe]="farbe()"
      [arrow]="hasBack() || fromPage() || over"
      [scroll]="scroll()"
      (back)="hasBack() ? steps.close(layer) : steps.leavePage()"
    >
      @if (!hasBack() && !fromPage() && !over) {
        <home-button slot="start" />
      }
      <div slot="end"><ng-content select="[head]" /></div>
      <ng-content />
      <div footer class="bars">
        <ng-content select="[main]" />
        @if (hasBar()) {
          <ion-toolbar>
            <div class="bar">
              <ng-content select="[bar]" />
              @if (page(); as page) {
                <module-switch [page]="page" />
              }
            </div>
          </ion-toolbar>
        }
      </div>
    </dialog-frame>
  `,
  styles: `
    :host {
      position: absolute;
      inset: 0;
      display: flex;
      flex-direction: column;
    }
    :host(.covered) {
      visibility: hidden;
    }
    /* Large text takes a second line. */
    .bar {
      display: flex;
      flex-wrap: wrap;
      max-width: 720px;
      margin-inline: auto;
    }
    /* A phone that lies on its side has no height for two bars … */
    @media (max-height: 480px) and (min-width: 600px) {
      .bars {
        --ion-safe-area-left: 0px;
        --ion-safe-area-right: 0px;
        --ion-safe-area-bottom: 0px;
        display: flex;
        align-items: center;
        padding: 0 var(--edge-right) var(--edge-bottom) var(--edge-left);
        background: var(--bar);
      }
      .bar {
        gap: 8px;
      }
      module-switch {
        flex: none;
      }
      .bars > ion-toolbar {
        flex: 1 0 auto;
        width: auto;
        min-width: 50%;
        max-width: 66%;
      }
      .bars > ion-toolbar:only-child {
        max-width: none;
      }
      :host-context(.keyboard) .bars {
        padding-bottom: 0;
      }
    }
    /* … and neither has a small one above its keyboard. */
    @media (max-height: 480px) and (max-width: 599px) {
      :host-context(.keyboard) .bars > ion-toolbar {
        display: none;
      }
    }
  `,
  host: { '[class.covered]': 'covered()', '[inert]': 'covered()' },
  hostDirectives: [{ directive: KeptFocusDirective, inputs: ['covered'] }],
})
export class ListFrameComponent {
  /** Route of the module; without it the card doesn't lead to others. */
  readonly page = input<string>();
  readonly titel = input('');
  readonly farbe = input('bs');
  /** False while the bottom bar would be blank. */
  readonly hasBar = input(true);
  /** False when the content is a list that scrolls by itself. */
  readonly scroll = input(true);
  /** Another card lies over this one. */
  readonly covered = input(false);
  /** The lowest card has the way to the menu in its place. */
  readonly hasBack = input(false);
  /** … unless another page has opened this one: its arrow leads back there. */
  readonly fromPage = input(false);

  /** Does a card with a way back hold what is stored nowhere else? Its user is asked before it closes. */
  readonly unsaved = input((): boolean => false);

  /** That, if a form can open with it again: see `Layer`. */
  readonly form = input<Layer['form']>();

  /** What is to become of that, if the card asks by itself: see `Layer`. */
  readonly settle = input<() => Promise<boolean>>();

  /** The owner takes the card away. */
  readonly back = output();

  protected readonly steps = inject(Back);
  protected readonly over = this.steps.opensOver();
  protected readonly layer: Layer = {
    card: inject<ElementRef<Element>>(ElementRef).nativeElement,
    close: () => this.back.emit(),
    unsaved: () => this.unsaved()(),
    isForm: () => !!this.form(),
    form: () => this.form()?.(),
    settle: () => this.settle()?.(),
  };

  /** Nobody has entered anything or is about to, and nothing lies over it: what it shows may change. */
  untouched(): boolean {
    const typing = this.layer.card!.querySelector(':is(input, textarea):focus');
    return this.steps.isTop(this.layer) && !typing && !this.unsaved()();
  }

  constructor() {
    effect((onCleanup) => {
      if (this.hasBack()) onCleanup(this.steps.add(this.layer));
    });
  }
}
