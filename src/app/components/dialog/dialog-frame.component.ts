import { Component, inject, input, output } from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonContent,
  IonFooter,
  IonHeader,
  IonIcon,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { arrowBack } from 'ionicons/icons';

import { Back } from '../../services/back/back.service';
import { DoneMessage } from '../../services/screen/done-message.service';
import { BarMessageComponent } from '../bar/bar-message.component';
import { DialogRef } from './dialog-ref';
import { TitleDirective } from './title.directive';

addIcons({ arrowBack });

/**
 * Title bar with the way back, and the dialog's content below it. Toolbars marked `header` or
 * `footer` stay in place while the content scrolls; what has a `slot` goes into the title bar.
 */
@Component({
  selector: 'dialog-frame',
  imports: [
    BarMessageComponent,
    IonButton,
    IonButtons,
    IonContent,
    IonFooter,
    IonHeader,
    IonIcon,
    IonTitle,
    IonToolbar,
    TitleDirective,
    TranslatePipe,
  ],
  template: `
    <ion-header>
      <ion-toolbar [color]="farbe()">
        @if (arrow()) {
          <ion-buttons slot="start">
            <ion-button [attr.aria-label]="'GENERAL.BUTTONS.back' | translate" (click)="goBack()">
              <ion-icon slot="icon-only" name="arrow-back" />
            </ion-button>
          </ion-buttons>
        }
        <ng-content select="[slot=start], [slot=end]" />
        <ion-title
          ><span>{{ titel() }}</span></ion-title
        >
      </ion-toolbar>
      <ng-content select="[header]" />
    </ion-header>
    <ion-content [scrollY]="scroll()">
      <ng-content />
    </ion-content>
    <ion-footer>
      <bar-message [text]="done.text()" />
      <ng-content select="[footer]" />
    </ion-footer>
  `,
  styles: `
    :host {
      display: contents;
    }
    /* Many a title is longer than a phone is wide: the bar has room for two lines. */
    ion-title span {
      display: -webkit-box;
      overflow: hidden;
      line-height: 1.15;
      white-space: normal;
      overflow-wrap: anywhere;
      hyphens: auto;
      -webkit-box-orient: vertical;
      -webkit-line-clamp: 2;
    }
    bar-message:last-child {
      padding-bottom: var(--ion-safe-area-bottom, 0);
    }
  `,
})
export class DialogFrameComponent {
  private readonly steps = inject(Back);
  private readonly dialog = inject(DialogRef, { optional: true });
  protected readonly done = inject(DoneMessage);

  readonly titel = input('');
  readonly farbe = input('dark');
  /** False for small dialogs that are left by their own buttons. */
  readonly arrow = input(true);
  /** False when the content is a list that scrolls by itself. */
  readonly scroll = input(true);

  readonly back = output();

  protected async goBack(): Promise<void> {
    const asks = this.dialog?.unsaved() || this.dialog?.stays();
    if (asks && !(await this.steps.mayClose(this.dialog!))) return;
    this.back.emit();
  }
}
