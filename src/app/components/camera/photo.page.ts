import { Component, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { DialogFrameComponent } from '../dialog/dialog-frame.component';
import { DialogRef } from '../dialog/dialog-ref';

/** One picture as large as the screen. */
@Component({
  selector: 'app-photo',
  imports: [DialogFrameComponent, TranslatePipe],
  template: `
    <dialog-frame
      [titel]="'MODALS.camera.title' | translate"
      [scroll]="false"
      (back)="dialog.close()"
    >
      <button [attr.aria-label]="'GENERAL.BUTTONS.close' | translate" (click)="dialog.close()">
        <img [src]="url()" alt="" />
      </button>
    </dialog-frame>
  `,
  styles: `
    button,
    img {
      display: block;
      width: 100%;
      height: 100%;
      padding: 0;
      background: #000000;
      object-fit: contain;
    }
  `,
})
export class PhotoPage {
  readonly dialog = inject<DialogRef<void>>(DialogRef);

  readonly url = input('');
}
