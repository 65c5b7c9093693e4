/*
 * Counts the queued pictures of the given kinds and, after a question, sends them. The number and
 * the upload both take their ids from due(), which reads the queue anew each time, so the number
 * on the button may be older than what a tap sends. Sending doesn't set the count itself; that is
 * left to the events that start a new count.
 */
import { Component, DestroyRef, inject, input, type OnInit, output, signal } from '@angular/core';
import { IonButton, IonButtons, IonIcon } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { imagesOutline } from 'ionicons/icons';

import { DbService } from '../../services/db/db.service';
import { log } from '../../services/log';
import type { PictureGroup } from '../../services/pictures/kinds';
import { PictureUpload } from '../../services/pictures/picture-upload';
import { bildertasks } from '../../services/pictures/queue';
import { OverlaysService } from '../../services/screen/overlays.service';
import { onViewEntered } from '../../services/screen/view-entered';
import { onUploadEnded } from '../../services/transfer/upload/upload-ended';
import { UploadRoad } from '../../services/transfer/upload/upload-road.service';

addIcons({ imagesOutline });

/**
 * The button with the number of pictures that an upload left behind; it sends them. It counts
 * whenever the page comes into view and when an upload of pictures ends.
 *
 *     <picture-badge [typ]="['anlagen', 'teile']" />
 */
@Component({
  selector: 'picture-badge',
  imports: [IonButton, IonButtons, IonIcon, TranslatePipe],
  template: `
    @if (bildertasks(); as count) {
      <ion-buttons>
        <ion-button
          fill="solid"
          color="danger"
          [attr.aria-label]="('GENERAL.BUTTONS.upload' | translate) + ': ' + count"
          (click)="nurbilderhochladen()"
        >
          <ion-icon slot="start" name="images-outline" />
          {{ count }}
        </ion-button>
      </ion-buttons>
    }
  `,
  styles: `
    ion-button {
      --border-radius: 10px;
      margin-inline: 4px;
    }
  `,
})
export class PictureBadgeComponent implements OnInit {
  private readonly db = inject(DbService);
  private readonly destroyed = inject(DestroyRef);
  private readonly overlays = inject(OverlaysService);
  private readonly road = inject(UploadRoad);
  private readonly translate = inject(TranslateService);
  private readonly upload = inject(PictureUpload);

  /** The page's kinds of pictures. */
  readonly typ = input.required<readonly PictureGroup[]>();
  /** All of them have gone up. */
  readonly sent = output();

  protected readonly bildertasks = signal(0);

  /**
   * The kinds are a required input, which can't be read yet while the component is constructed. So
   * these two only register for later, and ngOnInit makes the first count.
   */
  constructor() {
    onViewEntered(() => this.getbildertasks());
    onUploadEnded(() => this.getbildertasks());
  }

  ngOnInit(): void {
    void this.getbildertasks();
  }

  protected async nurbilderhochladen(): Promise<void> {
    // what it sends may come from there, and only its end knows whether all has gone up
    if (this.road.busy()) return;
    const text = (key: string) => this.translate.instant(key);
    const agreed = await this.overlays.confirm(
      text('GENERAL.GENERAL.picturesmessage'),
      text('GENERAL.ALERTS.attention'),
    );
    if (!agreed) return;
    try {
      // The ids are read after the answer, so pictures queued while the question stood open go
      // too. A false result ends it here, without event or message; a failed read or upload lands
      // in the catch.
      if (!(await this.upload.nurbilderhochladen(await this.due()))) return;
      this.sent.emit();
      await this.upload.tellSent();
    } catch (error) {
      await this.upload.tell(error);
    }
  }

  private async getbildertasks(): Promise<void> {
    // A failed read is logged and leaves the last number standing. An empty list is truthy and
    // still sets 0, which removes the button. The page may have been closed during the read, hence
    // the second test.
    const ids = await this.due().catch((error) => log('getbildertasks', error));
    if (ids && !this.destroyed.destroyed) this.bildertasks.set(ids.length);
  }

  private async due(): Promise<number[]> {
    // One read per kind, side by side: [3, 4] and [9] become [3, 4, 9], a count of 3. If one
    // fails, all fail, so no partial number is shown.
    const ids = await Promise.all(this.typ().map((typ) => bildertasks(this.db, typ)));
    return ids.flat();
  }
}
