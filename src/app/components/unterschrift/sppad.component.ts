import {
  afterNextRender,
  Component,
  type ElementRef,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import { IonButton, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import SignaturePad from 'signature_pad';

import { Back } from '../../services/back/back.service';
import { DialogFrameComponent } from '../dialog/dialog-frame.component';
import { DialogRef } from '../dialog/dialog-ref';
import type { DialogService } from '../dialog/dialog.service';

/** In pixels of the image. */
const PEN = { min: 1, max: 2.5 };

interface Signature {
  /** PNG image as data URL, 500 × 300 pixels on white; empty when the person cancelled. */
  signatureImage: string;
}

@Component({
  selector: 'sppad-canvas',
  imports: [DialogFrameComponent, IonButton, IonToolbar, TranslatePipe],
  template: `
    <dialog-frame [titel]="'GENERAL.GENERAL.signature' | translate" (back)="dialog.close()">
      <canvas #surface width="500" height="300"></canvas>
      <ion-toolbar footer>
        <div class="actions">
          @if (!unterschrieffverpflichten()) {
            <ion-button fill="clear" (click)="decline()">
              {{ (sends() ? 'GENERAL.BUTTONS.unsigned' : 'GENERAL.BUTTONS.cancel') | translate }}
            </ion-button>
          }
          <ion-button fill="clear" (click)="clear()">{{
            'GENERAL.BUTTONS.clear' | translate
          }}</ion-button>
          <ion-button [disabled]="!signed()" (click)="accept()">
            {{ 'GENERAL.BUTTONS.continue' | translate }}
          </ion-button>
        </div>
      </ion-toolbar>
    </dialog-frame>
  `,
  styles: `
    canvas {
      display: block;
      /* Small screens show the whole surface too, with its bars above and below. */
      width: min(500px, 100%, (100dvh - 168px) * 5 / 3);
      margin: 8px auto;
      background: #ffffff;
    }
  `,
})
export class SpPadComponent {
  readonly dialog = inject<DialogRef<Signature>>(DialogRef);
  private readonly steps = inject(Back);

  /** Nothing goes on without a signature: the only other way leads back. */
  readonly unterschrieffverpflichten = input(false);

  /** Records wait for it, and go up without one too. */
  readonly sends = input(false);

  protected readonly signed = signal(false);

  private readonly surface = viewChild.required<ElementRef<HTMLCanvasElement>>('surface');
  private pad?: SignaturePad;

  constructor() {
    this.dialog.unsaved = () => this.signed();
    afterNextRender(() => this.start());
  }

  protected clear(): void {
    this.pad?.clear();
    this.signed.set(false);
  }

  protected async decline(): Promise<void> {
    if (!this.sends() || (await this.steps.mayClose(this.dialog)))
      this.dialog.close({ signatureImage: '' });
  }

  protected accept(): void {
    this.dialog.close({ signatureImage: this.surface().nativeElement.toDataURL('image/png') });
  }

  private start(): void {
    const canvas = this.surface().nativeElement;
    const pad = new SignaturePad(canvas, { backgroundColor: 'rgb(255, 255, 255)' });
    this.pad = pad;
    pad.addEventListener('beginStroke', () => {
      this.signed.set(false);
      // The pen tells positions on the screen, where the surface may be smaller than its image.
      const scale = canvas.width / canvas.clientWidth;
      canvas.getContext('2d')?.setTransform(scale, 0, 0, scale, 0, 0);
      pad.minWidth = PEN.min / scale;
      pad.maxWidth = PEN.max / scale;
    });
    pad.addEventListener('endStroke', () => this.signed.set(true));
  }
}

/**
 * The signature as data URL, empty when the person declined it, nothing after a step back. A turn of the
 * screen starts anew.
 */
export async function askSignature(
  dialogs: DialogService,
  how: { readonly unterschrieffverpflichten?: boolean; readonly sends?: boolean } = {},
): Promise<string | undefined> {
  const signature = await dialogs.openPopover(SpPadComponent, how, {
    closable: 'back',
    restartOnTurn: true,
  });
  return signature?.signatureImage;
}
