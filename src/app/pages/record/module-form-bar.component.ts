import { Component, inject, input, output, viewChild } from '@angular/core';
import { IonButton, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { cloudUploadOutline, imagesOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/bar/bar-button.component';
import { Store } from '../../platform/store';
import { isDemo } from '../../services/server/demo-user';
import { SavedMessageComponent } from './saved-message.component';

addIcons({ cloudUploadOutline, imagesOutline });

/**
 * The bottom bar of a record's form: what is missing, save, and once it is stored photos and upload.
 * Further buttons stand between its tags.
 */
@Component({
  selector: 'module-form-bar',
  imports: [BarButtonComponent, IonButton, IonToolbar, SavedMessageComponent, TranslatePipe],
  template: `
    <ion-toolbar>
      <saved-message />
      @if (missing()) {
        <p>{{ 'REGISTER.missing' | translate: { names: missing() } }}</p>
      }
      <div class="buttons column">
        @if (stored()) {
          <bar-button
            icon="images-outline"
            state="gc"
            [label]="'REGISTER.photos' | translate"
            [count]="bilder()"
            (do)="photos.emit()"
          />
        }
        <ion-button [disabled]="!!missing()" (click)="save.emit()">
          {{ (stored() ? 'GENERAL.BUTTONS.save' : 'GENERAL.BUTTONS.add') | translate }}
        </ion-button>
        @if (uploads && sends()) {
          <bar-button
            icon="cloud-upload-outline"
            [label]="'GENERAL.BUTTONS.upload' | translate"
            [disabled]="!stored() || !!missing()"
            (do)="upload.emit()"
          />
        }
        <ng-content />
      </div>
    </ion-toolbar>
  `,
  styles: `
    p {
      margin-block: 4px;
      text-align: center;
    }
    .buttons {
      display: flex;
      align-items: center;
      gap: 8px;
    }
    bar-button {
      flex: 1;
    }
    ion-button {
      flex: 2;
      min-height: 56px;
    }
  `,
})
export class ModuleFormBarComponent {
  /** Names of what has to be entered first. */
  readonly missing = input('');
  /** The device has the record. */
  readonly stored = input.required<boolean>();
  /** Number of its photos. */
  readonly bilder = input(0);

  /** The form can send its record. */
  readonly sends = input(true);

  readonly save = output();
  readonly photos = output();
  readonly upload = output();

  protected readonly uploads = !isDemo(inject(Store));
  /** Says for a moment that it was saved. */
  readonly message = viewChild.required(SavedMessageComponent);
}
