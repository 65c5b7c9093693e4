import { Component, inject } from '@angular/core';
import { IonIcon, IonItem, IonLabel, IonList } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { checkmark } from 'ionicons/icons';

import { DialogFrameComponent } from '../../../../components/dialog/dialog-frame.component';
import { DialogRef } from '../../../../components/dialog/dialog-ref';
import { LanguageService } from '../../../../services/language/language.service';

addIcons({ checkmark });

/** Small dialog; closes with the chosen code as `lng`, or without a result. */
@Component({
  selector: 'app-language-popover',
  imports: [DialogFrameComponent, IonIcon, IonItem, IonLabel, IonList, TranslatePipe],
  template: `
    <dialog-frame [titel]="'HOME.ACCOUNT.language' | translate" [arrow]="false">
      <ion-list lines="none">
        @for (language of languages; track language.value) {
          <ion-item button [detail]="false" (click)="select(language.value)">
            <img slot="start" [src]="language.img" alt="" width="36" height="24" />
            <ion-label>{{ language.text }}</ion-label>
            @if (language.value === selected()) {
              <ion-icon slot="end" name="checkmark" />
            }
          </ion-item>
        }
      </ion-list>
    </dialog-frame>
  `,
})
export class LanguagePopoverPage {
  readonly dialog = inject<DialogRef<{ lng: string }>>(DialogRef);
  private readonly language = inject(LanguageService);

  protected readonly languages = this.language.getLanguages();
  protected readonly selected = this.language.selected;

  protected async select(code: string): Promise<void> {
    await this.language.setLanguage(code);
    this.dialog.close({ lng: code });
  }
}
