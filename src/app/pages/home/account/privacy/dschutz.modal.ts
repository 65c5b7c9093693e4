import { Component, inject } from '@angular/core';
import { IonButton, IonCard, IonCardContent, IonCardHeader, IonCardTitle } from '@ionic/angular';

import { environment } from '../../../../../environments/environment';
import { DialogFrameComponent } from '../../../../components/dialog/dialog-frame.component';
import { DialogRef } from '../../../../components/dialog/dialog-ref';

/** The privacy statement. It is German in every language of the app. */
@Component({
  selector: 'app-dschutz',
  imports: [DialogFrameComponent, IonButton, IonCard, IonCardContent, IonCardHeader, IonCardTitle],
  templateUrl: './dschutz.modal.html',
  host: { lang: 'de' },
  styles: `
    ion-card {
      font-size: 0.9375rem;
      hyphens: auto;
    }
    ul {
      margin: 8px 0;
      padding-inline-start: 20px;
    }
    li {
      margin-block: 6px;
    }
    ion-card-content > p {
      margin-top: 8px;
      font-size: inherit;
    }
    address {
      font-style: normal;
    }
    address + address {
      margin-top: 12px;
    }
    .objection {
      --background: var(--ion-color-light);
    }
    ion-button {
      margin: 8px 16px 24px;
    }
  `,
})
export class DschutzPageModal {
  readonly dialog = inject<DialogRef<void>>(DialogRef);
  protected readonly named = environment.privacy;
  protected readonly authority = Object.values(this.named.authority).filter(Boolean).join(', ');
  /** Those whom the build's settings name. */
  protected readonly contacts = [
    { role: 'Verantwortlich im Sinne der DSGVO', who: this.named.company },
    { role: 'Datenschutz im Unternehmen', who: this.named.officer },
  ]
    .map(({ role, who: { name, street, town, phone, email } }) => ({
      role,
      lines: [name, street, town, phone && `Telefon: ${phone}`, email && `E-Mail: ${email}`].filter(
        Boolean,
      ),
    }))
    .filter(({ lines }) => lines.length);
}
