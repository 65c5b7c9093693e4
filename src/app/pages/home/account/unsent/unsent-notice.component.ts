import { Component, computed, inject, input, output } from '@angular/core';
import { IonButton, IonCard, IonCardContent } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { DbService } from '../../../../services/db/db.service';
import { PictureUpload, RefusedPictures } from '../../../../services/pictures/picture-upload';
import { Pictures } from '../../../../services/pictures/pictures.service';
import type { QueueRow } from '../../../../services/pictures/queue';
import { isRefused } from '../../../../services/server/call';
import { log } from '../../../../services/tools/log';
import { OverlaysService } from '../../../../services/tools/overlays.service';
import { escapeText } from '../../../../services/tools/text';
import { ListenClass } from '../../../classes/listen-class';
import { named, type Unsent } from '../download/unsent-work';
import { leftPhotos, makeDue } from './left-photos';

/**
 * Says what has to reach the server before another account may come, and sends the photos that no
 * other upload would take along.
 */
@Component({
  selector: 'unsent-notice',
  imports: [IonButton, IonCard, IonCardContent, TranslatePipe],
  template: `
    <ion-card class="notice">
      <ion-card-content>
        <b>{{ 'GENERAL.ALERTS.attention' | translate }}</b>
        <p>{{ (demo() ? 'HOME.ACCOUNT.info1' : 'HOME.ACCOUNT.info2') | translate }}</p>
        @if (work().length) {
          <p>
            <b>{{ 'HOME.ACCOUNT.unsent' | translate }}</b> {{ named(work()) }}
          </p>
        }
        @if (!demo()) {
          @if (stock().length) {
            <p>{{ 'HOME.ACCOUNT.stock' | translate }} {{ named(stock()) }}</p>
          }
          @if (newPlaces()) {
            <p>{{ 'HOME.ACCOUNT.nextdownload' | translate }}</p>
          }
          @if (photos().length; as n) {
            <ion-button (click)="send()">
              {{ 'HOME.ACCOUNT.sendphotos' | translate: { n } }}
            </ion-button>
          }
        }
      </ion-card-content>
    </ion-card>
  `,
  styles: `
    p {
      margin-block: 8px;
    }
    ion-button {
      margin-inline: 0;
    }
  `,
})
export class UnsentNoticeComponent extends ListenClass {
  private readonly db = inject(DbService);
  private readonly overlays = inject(OverlaysService);
  private readonly pictures = inject(Pictures);
  private readonly translate = inject(TranslateService);
  private readonly upload = inject(PictureUpload);

  /** The work of the demo can't be uploaded. */
  readonly demo = input(false);
  readonly work = input.required<readonly Unsent[]>();
  /** Unchanged records that lie here all the same. */
  readonly stock = input.required<readonly Unsent[]>();
  /** Those that go up with no record. */
  readonly photos = input.required<readonly QueueRow[]>();
  readonly changed = output();

  /** No list sends them. */
  protected readonly newPlaces = computed(() =>
    this.work().some(({ name }) => ['GENERAL.FM.buildings', 'GENERAL.FM.floors'].includes(name)),
  );

  constructor() {
    super();
    this.loadObservables();
  }

  protected named(work: readonly Unsent[]): string {
    return named(work, this.translate);
  }

  protected async send(): Promise<void> {
    const ids = this.photos().map(({ id }) => id);
    if (await this.tried(ids)) await this.letGo(ids);
    this.changed.emit();
  }

  /** False when another try may help. */
  private async tried(ids: readonly number[]): Promise<boolean> {
    try {
      await makeDue(this.db, ids);
      return await this.upload.nurbilderhochladen(ids);
    } catch (error) {
      log('nurbilderhochladen', error);
      if (error instanceof RefusedPictures) return true;
      const text = this.translate.instant('GENERAL.GENERAL.pictureserror');
      await this.overlays.presentAlert(isRefused(error) ? escapeText(error) : text);
      return false;
    }
  }

  /** What the server doesn't take would stay for ever. */
  private async letGo(ids: readonly number[]): Promise<void> {
    const stayed = (await leftPhotos(this.db)).filter(({ id }) => ids.includes(id));
    if (!stayed.length) return;
    const agreed = await this.overlays.confirm(
      this.translate.instant('HOME.ACCOUNT.photosrefused', { n: stayed.length }),
      this.translate.instant('GENERAL.ALERTS.attention'),
      this.translate.instant('GENERAL.BUTTONS.delete'),
    );
    if (agreed) await this.pictures.delete(stayed);
  }
}
