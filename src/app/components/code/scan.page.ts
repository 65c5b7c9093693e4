import {
  afterNextRender,
  Component,
  DestroyRef,
  type ElementRef,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import { IonButton, IonIcon, IonInput } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { cameraReverseOutline, flashlight } from 'ionicons/icons';

import type { CodeFormat } from '../../platform/scanner';
import { openCamera, readCode } from '../../platform/scanner-browser';
import { log } from '../../services/log';
import { DialogFrameComponent } from '../dialog/dialog-frame.component';
import { DialogRef } from '../dialog/dialog-ref';

addIcons({ cameraReverseOutline, flashlight });

/** The scanner of a browser: its camera looks for a code, which can also be typed. */
@Component({
  selector: 'app-scan',
  imports: [DialogFrameComponent, IonButton, IonIcon, IonInput, TranslatePipe],
  template: `
    <dialog-frame
      [titel]="'GENERAL.GENERAL.barcode' | translate"
      [scroll]="false"
      (back)="dialog.close()"
    >
      <div class="page">
        <p>
          {{ (noCamera() ? 'GENERAL.SCANNER.nocamera' : 'GENERAL.GENERAL.qrcodescan') | translate }}
        </p>
        <div class="camera" [hidden]="noCamera()">
          <video #video playsinline muted></video>
          <div class="buttons">
            @if (hasLight()) {
              <ion-button
                [color]="light() ? 'warning' : 'dark'"
                [attr.aria-label]="'GENERAL.SCANNER.light' | translate"
                [attr.aria-pressed]="light()"
                (click)="switchLight()"
              >
                <ion-icon slot="icon-only" name="flashlight" />
              </ion-button>
            }
            @if (cameras() > 1) {
              <ion-button
                color="dark"
                [attr.aria-label]="'GENERAL.SCANNER.turn' | translate"
                (click)="turn()"
              >
                <ion-icon slot="icon-only" name="camera-reverse-outline" />
              </ion-button>
            }
          </div>
        </div>
        <form (submit)="take(typed.value); $event.preventDefault()">
          <ion-input
            #typed
            fill="outline"
            autocapitalize="off"
            [attr.aria-label]="'GENERAL.SCANNER.type' | translate"
            [placeholder]="'GENERAL.SCANNER.type' | translate"
          />
          <ion-button type="submit">{{ 'GENERAL.BUTTONS.continue' | translate }}</ion-button>
        </form>
      </div>
    </dialog-frame>
  `,
  styles: `
    .page {
      display: flex;
      flex-direction: column;
      gap: 16px;
      height: 100%;
      padding: 16px;
    }
    p {
      margin: 0;
    }
    .camera {
      position: relative;
      flex: 1;
      min-height: 0;
      overflow: hidden;
      border-radius: var(--radius);
      background: #000;
    }
    video {
      width: 100%;
      height: 100%;
      object-fit: cover;
    }
    .buttons {
      position: absolute;
      inset: auto 16px 16px auto;
      display: flex;
      gap: 12px;
    }
    form {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: 12px;
    }
    ion-input {
      flex: 1 1 10em;
    }
    form ion-button {
      flex: none;
      margin-inline-start: auto;
    }
  `,
})
export class ScanPage {
  readonly dialog = inject<DialogRef<string>>(DialogRef);
  readonly format = input<CodeFormat>();

  protected readonly noCamera = signal(false);
  protected readonly cameras = signal(0);
  protected readonly hasLight = signal(false);
  protected readonly light = signal(false);

  private readonly video = viewChild.required<ElementRef<HTMLVideoElement>>('video');
  private side: 'environment' | 'user' = 'environment';
  private track?: MediaStreamTrack;
  private look = new AbortController();

  constructor() {
    afterNextRender(() => this.lookForCode());
    inject(DestroyRef).onDestroy(() => this.look.abort());
  }

  protected take(text: string | number | null | undefined): void {
    const code = String(text ?? '').trim();
    if (code) this.dialog.close(code);
  }

  protected turn(): void {
    this.side = this.side === 'user' ? 'environment' : 'user';
    this.look.abort();
    void this.lookForCode();
  }

  protected async switchLight(): Promise<void> {
    const torch = !this.light();
    await this.track?.applyConstraints({ advanced: [{ torch } as MediaTrackConstraintSet] });
    this.light.set(torch);
  }

  private async lookForCode(): Promise<void> {
    const { signal: end } = (this.look = new AbortController());
    const video = this.video().nativeElement;
    try {
      this.track = await openCamera(video, this.side, end);
      this.light.set(false);
      this.hasLight.set('torch' in (this.track.getCapabilities?.() ?? {}));
      const devices = await navigator.mediaDevices.enumerateDevices();
      this.cameras.set(devices.filter(({ kind }) => kind === 'videoinput').length);
      const code = await readCode(video, this.format(), end);
      if (code) this.dialog.close(code);
    } catch (error) {
      log('Camera', error);
      if (!end.aborted) this.noCamera.set(true);
    }
  }
}
