import { Component, computed, effect, inject, input, output, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { trashOutline } from 'ionicons/icons';

import { Files } from '../../platform/files';
import { log } from '../../services/log';
import { type Picture, picturePath } from '../../services/pictures/queue';
import { DialogService } from '../dialog/dialog.service';
import { PhotoPage } from './photo.page';

addIcons({ trashOutline });

/** A stored picture with its delete button; a tap on it shows it on the whole screen. */
@Component({
  selector: 'photo-tile',
  imports: [IonIcon, TranslatePipe],
  template: `
    <button
      class="photo"
      [attr.aria-label]="'MODALS.camera.enlarge' | translate"
      (click)="enlarge()"
    >
      @if (url(); as url) {
        <img [src]="url" alt="" decoding="async" />
      }
    </button>
    <button
      class="delete"
      [attr.aria-label]="'GENERAL.BUTTONS.delete' | translate"
      (click)="delete.emit()"
    >
      <ion-icon name="trash-outline" />
    </button>
  `,
  styles: `
    :host {
      position: relative;
      display: block;
      aspect-ratio: 1;
      overflow: hidden;
      border-radius: var(--radius);
      background: var(--ion-color-light);
    }

    .photo,
    img {
      display: block;
      width: 100%;
      height: 100%;
      padding: 0;
      background: none;
      object-fit: cover;
    }

    .delete {
      position: absolute;
      inset: auto 0 0 auto;
      display: grid;
      place-items: center;
      width: 56px;
      height: 56px;
      border-radius: var(--radius) 0 0;
      background: rgb(12 20 24 / 75%);
      color: #ffffff;
      font-size: 1.75rem;
    }
  `,
})
export class PhotoTileComponent {
  private readonly dialogs = inject(DialogService);

  readonly picture = input.required<Picture>();
  readonly delete = output();

  protected readonly url = signal('');

  constructor() {
    const files = inject(Files);
    const path = computed(() => picturePath(this.picture()));
    effect((onCleanup) => {
      const url = files.url(path());
      url.then(
        (url) => this.url.set(url),
        (error) => log('url', error),
      );
      onCleanup(() => url.then((url) => files.release(url)).catch(() => undefined));
    });
  }

  protected enlarge(): void {
    void this.dialogs.openDialog(PhotoPage, { url: this.url() });
  }
}
