import { Component, inject, input, output, resource } from '@angular/core';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { add } from 'ionicons/icons';

import { DbService } from '../../services/db/db.service';
import { ElementDeletion } from '../../services/elements/delete.service';
import { entriesLost } from '../../services/elements/entries-lost';
import { escapeText } from '../../services/formats/text';
import { OverlaysService } from '../../services/screen/overlays.service';
import { UnclearAnswers } from '../../services/transfer/before/unclear-answers.service';
import { UploadRoad } from '../../services/transfer/upload/upload-road.service';
import { EntryRowComponent } from '../list/rows/entry-row.component';
import type { EntryRow } from '../list/rows/rows';
import { bauteileOf } from './anlagen-data';

addIcons({ add });

/** The components of an installation, at the end of its form. */
@Component({
  selector: 'anlage-bauteile',
  imports: [EntryRowComponent, IonButton, IonIcon, TranslatePipe],
  template: `
    <h2>{{ 'ANLAGEN.components' | translate }}</h2>
    @for (bauteil of bauteile.value(); track bauteil.id) {
      <entry-row
        [row]="bauteil"
        [deleting]="!closed()"
        (open)="open.emit(bauteil)"
        (delete)="delBauteil(bauteil)"
      />
    }
    @if (!closed()) {
      <ion-button expand="block" fill="outline" (click)="create.emit()">
        <ion-icon slot="start" name="add" />
        {{ 'ANLAGEN.addcomponent' | translate }}
      </ion-button>
    }
  `,
  styles: `
    :host {
      display: block;
      max-width: 720px;
      margin-inline: auto;
      padding: 16px;
    }
    h2 {
      margin: 0 0 8px;
      font-size: 1.25rem;
      font-weight: 600;
    }
    ion-button {
      margin-top: 16px;
    }
  `,
})
export class BauteileComponent {
  private readonly db = inject(DbService);
  private readonly deletion = inject(ElementDeletion);
  private readonly overlays = inject(OverlaysService);
  private readonly road = inject(UploadRoad);
  private readonly translate = inject(TranslateService);
  private readonly unclear = inject(UnclearAnswers);

  readonly anlage_id = input.required<number>();
  /** They are only shown. */
  readonly closed = input(false);

  readonly create = output();
  readonly open = output<EntryRow>();
  /** One was deleted. */
  readonly changed = output();

  protected readonly bauteile = resource({
    params: () => this.anlage_id(),
    loader: async ({ params }) => this.unclear.told('teile', await bauteileOf(this.db, params)),
  });

  /** After a component was stored. */
  reload(): void {
    this.bauteile.reload();
  }

  protected async delBauteil({ id, title }: EntryRow): Promise<void> {
    if (this.road.busy()) return;
    const text = (key: string, values?: object) => this.translate.instant(key, values);
    const lost = await entriesLost(this.db, this.translate, { teile: [id] });
    const agreed = await this.overlays.confirm(
      `${text('ANLAGEN.message10', { info: escapeText(title) })} ${lost}`.trim(),
    );
    if (!agreed) return;
    await this.deletion.deletePlaces({ teile: [id] });
    this.reload();
    this.changed.emit();
  }
}
