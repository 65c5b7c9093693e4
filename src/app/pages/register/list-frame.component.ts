import { Component, DestroyRef, ElementRef, inject, input, output } from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonContent,
  IonFooter,
  IonHeader,
  IonIcon,
  IonTitle,
  IonToolbar,
  Platform,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { arrowBack } from 'ionicons/icons';

import { ModuleSwitchComponent } from '../../components/modals/auswahlmodul/module-switch.component';
import { HomeButtonComponent } from '../classes/home-button.component';

addIcons({ arrowBack });

/** Before the way out of the page, after every dialog. */
const BACK_BUTTON_PRIORITY = 10;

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
  imports: [
    HomeButtonComponent,
    IonButton,
    IonButtons,
    IonContent,
    IonFooter,
    IonHeader,
    IonIcon,
    IonTitle,
    IonToolbar,
    ModuleSwitchComponent,
    TranslatePipe,
  ],
  template: `
    <ion-header>
      <ion-toolbar [color]="farbe()">
        @if (hasBack()) {
          <ion-buttons slot="start">
            <ion-button
              [attr.aria-label]="'GENERAL.BUTTONS.back' | translate"
              (click)="back.emit()"
            >
              <ion-icon slot="icon-only" name="arrow-back" />
            </ion-button>
          </ion-buttons>
        } @else {
          <home-button slot="start" />
        }
        <ion-title>{{ titel() }}</ion-title>
        <div slot="end"><ng-content select="[head]" /></div>
      </ion-toolbar>
    </ion-header>
    <ion-content [scrollY]="scroll()">
      <ng-content />
    </ion-content>
    <ion-footer>
      <ng-content select="[main]" />
      <ion-toolbar>
        <div class="bar"><ng-content select="[bar]" /></div>
        <module-switch slot="end" [page]="page()" />
      </ion-toolbar>
    </ion-footer>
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
    /* A phone that lies on its side has no height for two bars. */
    @media (max-height: 480px) {
      ion-footer {
        display: flex;
        align-items: center;
        background: var(--bar);
      }
    }
    .bar {
      display: flex;
      max-width: 720px;
      margin-inline: auto;
    }
  `,
  host: { '[class.covered]': 'covered()', '[inert]': 'covered()' },
})
export class ListFrameComponent {
  /** Route of the module. */
  readonly page = input.required<string>();
  readonly titel = input('');
  readonly farbe = input('bs');
  /** False when the content is a list that scrolls by itself. */
  readonly scroll = input(true);
  /** Another card lies over this one. */
  readonly covered = input(false);
  /** The lowest card has the way to the menu in its place. */
  readonly hasBack = input(false);

  readonly back = output();

  constructor() {
    const element: HTMLElement = inject(ElementRef).nativeElement;
    const subscription = inject(Platform).backButton.subscribeWithPriority(
      BACK_BUTTON_PRIORITY,
      (next) => {
        const shown = this.hasBack() && !this.covered() && !element.closest('.ion-page-hidden');
        if (shown) this.back.emit();
        else next();
      },
    );
    inject(DestroyRef).onDestroy(() => subscription.unsubscribe());
  }
}
