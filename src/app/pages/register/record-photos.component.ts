import { Component, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { imagesOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/bar/bar-button.component';
import { CameraPage } from '../../components/camera/camera.page';
import { DialogService } from '../../components/dialog/dialog.service';
import { DbService } from '../../services/db/db.service';
import { PLACES } from '../../services/elements/kinds';
import { log } from '../../services/log';
import { ChangeMarks } from '../../services/places/register/change-marks.service';
import { onViewEntered } from '../../services/screen/view-entered';
import { UploadRoad } from '../../services/transfer/upload/upload-road.service';
import type { FormRecord, RecordKind } from '../record/record-kind';
import { photoCount } from './record-data';

addIcons({ imagesOutline });

/** The way from a stored record to its photos, with their number, as a button of its form's bar. */
@Component({
  selector: 'record-photos',
  imports: [BarButtonComponent, TranslatePipe],
  template: `
    <bar-button
      icon="images-outline"
      state="gc"
      [label]="'REGISTER.photos' | translate"
      [count]="record().bilder"
      [disabled]="disabled()"
      (do)="photoModal()"
    />
  `,
  styles: ':host { display: contents }',
})
export class RecordPhotosComponent {
  private readonly changes = inject(ChangeMarks);
  private readonly db = inject(DbService);
  private readonly dialogs = inject(DialogService);
  private readonly road = inject(UploadRoad);

  readonly kind = input.required<RecordKind>();
  readonly record = input.required<FormRecord>();
  readonly objekt_id = input.required<number>();
  readonly disabled = input(false);

  /** Puts away what the form holds, as the system may end the app behind the camera. False: it failed. */
  readonly keep = input.required<() => Promise<boolean>>();

  /** One was taken or deleted. */
  readonly changed = output();
  /** How many there are in the end. */
  readonly counted = output<Pick<FormRecord, 'bilder'>>();

  constructor() {
    // an assessment on top of the form can take some too
    onViewEntered(() => this.count().catch((error) => log('record-photos', error)));
  }

  private async count(): Promise<void> {
    const bilder = await photoCount(this.db, this.kind().element, this.record().id);
    if (bilder !== undefined) this.counted.emit({ bilder });
  }

  protected async photoModal(): Promise<void> {
    if (this.road.busy() || !(await this.keep()())) return;
    const { element, marks } = this.kind();
    const { id, online_id } = this.record();
    const closed = await this.dialogs.openDialog(CameraPage, {
      pfad: PLACES[element].bilder[0],
      id,
      onlineid: online_id,
      objekt_id: this.objekt_id(),
      changed: async () => {
        await this.changes.mark(element, id, marks);
        this.changed.emit();
      },
    });
    if (closed) this.counted.emit(closed);
  }
}
