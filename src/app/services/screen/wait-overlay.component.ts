import {
  ChangeDetectionStrategy,
  Component,
  computed,
  effect,
  input,
  output,
  signal,
} from '@angular/core';
import { IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { formatted } from '../formats/text';

export interface WaitContent {
  readonly text: string;
  /** Percent of the task bar; no bar without it. */
  readonly task?: number;
  /** Percent of the bar for the picture in transfer; no bar without it. */
  readonly picture?: number;
}

/** The time (ms) after which it can be seen. Work that takes a moment only doesn't make the screen flash. */
const PATIENCE = 250;

/**
 * Covers the whole app, its dialogs too, while it has content. It is no overlay of Ionic's: those
 * open and close in steps, between which a request can be overtaken by the next one.
 */
@Component({
  selector: 'app-wait-overlay',
  imports: [IonSpinner, TranslatePipe],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    @if (content(); as shown) {
      <button
        type="button"
        class="backdrop"
        tabindex="-1"
        aria-hidden="true"
        [disabled]="!closable()"
        (click)="closed.emit()"
      ></button>
      <div
        class="box"
        role="alertdialog"
        aria-modal="true"
        aria-labelledby="wait-overlay-text"
        [class.progressclass]="closable()"
      >
        @if (late()) {
          <ion-spinner [name]="closable() ? undefined : 'crescent'" aria-hidden="true" />
        }
        <div class="content">
          @if (html(); as text) {
            <div id="wait-overlay-text" [innerHTML]="text"></div>
          } @else {
            <div id="wait-overlay-text">{{ shown.text }}</div>
          }
          @if (shown.task !== undefined) {
            <progress max="100" [attr.value]="shown.task"></progress>
          }
          @if (shown.picture !== undefined) {
            <div>{{ shown.picture }}% {{ 'GENERAL.ALERTS.uploaded' | translate }}</div>
            <progress max="100" [attr.value]="shown.picture"></progress>
          }
        </div>
      </div>
    }
  `,
  styles: `
    :host {
      position: fixed;
      inset: 0;
      z-index: 100000;
      display: grid;
      place-items: center;
      color: var(--ion-text-color, #000);
      font-family: var(--ion-font-family, inherit);
      /* It blocks all the same. */
      opacity: 0;
    }
    :host(.late) {
      opacity: 1;
      transition: opacity 0.15s;
    }
    :host(:empty) {
      display: none;
    }
    .backdrop {
      position: absolute;
      inset: 0;
      width: 100%;
      height: 100%;
      border: 0;
      background: rgb(0 0 0 / 40%);
    }
    .box {
      position: relative;
      display: flex;
      align-items: center;
      gap: 16px;
      box-sizing: border-box;
      max-width: min(90vw, 26rem);
      max-height: 90vh;
      padding: 24px;
      overflow: auto;
      border-radius: 8px;
      background: var(--ion-overlay-background-color, var(--ion-background-color, #fff));
      box-shadow: 0 16px 20px rgb(0 0 0 / 40%);
    }
    .progressclass {
      width: 90vw;
    }
    ion-spinner {
      flex: none;
    }
    .content {
      flex: 1;
      min-width: 0;
      overflow-wrap: anywhere;
    }
    progress {
      display: block;
      appearance: none;
      width: 98%;
      height: 12px;
      margin: 8px 0 16px;
      overflow: hidden;
      border: 0;
      border-radius: 6px;
      background: var(--ion-background-color-step-250, #d9d9d9);
    }
    progress:last-child {
      margin-bottom: 0;
    }
    progress::-webkit-progress-bar {
      background: transparent;
    }
    progress::-webkit-progress-value {
      background: var(--ion-color-primary, #0054e9);
    }
    progress::-moz-progress-bar {
      background: var(--ion-color-primary, #0054e9);
    }
  `,
  host: { '[class.late]': 'late()' },
})
export class WaitOverlayComponent {
  readonly content = input<WaitContent | null>(null);
  /** A tap beside it closes it. */
  readonly closable = input(false);
  readonly closed = output();

  /** Most texts are plain, and cleaning HTML takes longer than some of the work. */
  protected readonly html = computed(() => {
    const text = this.content()?.text ?? '';
    return /[<&]/.test(text) ? formatted(text) : '';
  });
  protected readonly late = signal(false);

  constructor() {
    const covering = computed(() => this.content() !== null);
    effect((onCleanup) => {
      if (!covering()) return;
      const timer = setTimeout(() => this.late.set(true), PATIENCE);
      onCleanup(() => {
        clearTimeout(timer);
        this.late.set(false);
      });
    });
    // Keeps the keyboard away from the pages below, too. To make them inert takes long, so that what
    // ends soon only drops what is pressed there.
    effect(() => {
      document.querySelector('ion-app')?.toggleAttribute('inert', this.late());
      if (!covering() || this.late()) return;
      // keyboards on the screen write without a key that could be dropped
      const field = document.activeElement;
      if (field instanceof HTMLElement && field.matches('input, textarea')) field.blur();
    });
  }
}
