import { Component, computed, inject, signal } from '@angular/core';
import { IonInput } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CreateBarComponent } from '../../components/bar/create-bar.component';
import { DialogFrameComponent } from '../../components/dialog/dialog-frame.component';
import { DialogRef } from '../../components/dialog/dialog-ref';
import { escapeText } from '../../services/formats/text';
import { OverlaysService } from '../../services/screen/overlays.service';
import { KeyCalls, type NewHolder } from './key-calls.service';
import type { KeyHolder, People } from './keys';

interface Added {
  readonly people: People;
  readonly holder: KeyHolder;
}

const EMPTY: NewHolder = { nutzername: '', name: '', vorname: '', email: '' };

/**
 * Somebody from outside who is to have a key. Closes once the server knows them; when it is left after a
 * failure, that is unclear.
 */
@Component({
  selector: 'app-new-holder',
  imports: [CreateBarComponent, DialogFrameComponent, IonInput, TranslatePipe],
  template: `
    <dialog-frame
      farbe="bs"
      [titel]="'GENERAL.ALERTS.addexterneuser' | translate"
      (back)="dialog.close(dialog.result)"
    >
      <div class="fields">
        @for (field of fields; track field.name) {
          <h2>{{ field.label | translate }}</h2>
          <ion-input
            fill="outline"
            [type]="field.name === 'email' ? 'email' : 'text'"
            [attr.aria-label]="field.label | translate"
            [value]="entered()[field.name]"
            (ionInput)="enter(field.name, $event.detail.value ?? '')"
          />
        }
      </div>
      <create-bar footer [missing]="missing()" (create)="checkNutzer()" />
    </dialog-frame>
  `,
})
export class NewHolderPage {
  readonly dialog = inject<DialogRef<Added | 'unclear'>>(DialogRef);
  private readonly calls = inject(KeyCalls);
  private readonly overlays = inject(OverlaysService);
  private readonly translate = inject(TranslateService);

  protected readonly fields = [
    { name: 'nutzername', label: 'GENERAL.GENERAL.usernameextern' },
    { name: 'name', label: 'GENERAL.GENERAL.name' },
    { name: 'vorname', label: 'GENERAL.GENERAL.surname' },
    { name: 'email', label: 'GENERAL.GENERAL.email' },
  ] as const;
  protected readonly entered = signal(EMPTY);
  protected readonly missing = computed(() =>
    this.fields
      .filter(({ name }) => !this.entered()[name].trim())
      .map(({ label }) => this.translate.instant(label))
      .join(', '),
  );

  constructor() {
    this.dialog.unsaved = () => this.entered() !== EMPTY;
  }

  protected enter(name: keyof NewHolder, value: string): void {
    this.entered.update((entered) => ({ ...entered, [name]: value }));
  }

  protected async checkNutzer(): Promise<void> {
    this.overlays.dowait();
    try {
      this.dialog.close(await this.calls.addNutzer(this.entered()));
    } catch (error) {
      this.dialog.result = 'unclear';
      await this.overlays.presentAlert(escapeText(error));
    } finally {
      this.overlays.stopwait();
    }
  }
}
