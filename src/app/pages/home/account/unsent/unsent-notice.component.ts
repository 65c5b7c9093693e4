import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, inject, input, output } from '@angular/core';
import { IonButton, IonCard, IonCardContent, IonItem, IonLabel, IonList } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { Back } from '../../../../services/back/back.service';
import { DbService } from '../../../../services/db/db.service';
import { PictureUpload, RefusedPictures } from '../../../../services/pictures/picture-upload';
import { Pictures } from '../../../../services/pictures/pictures.service';
import type { QueueRow } from '../../../../services/pictures/queue';
import { OverlaysService } from '../../../../services/screen/overlays.service';
import { ParametersService } from '../../../../services/state/parameters.service';
import { ToolsService } from '../../../../services/state/tools.service';
import { UploadRoad } from '../../../../services/transfer/upload/upload-road.service';
import type { Unsent } from '../download/unsent-work';
import { leftPhotos, makeDue } from './left-photos';

/**
 * Says what has to reach the server before another account may come, and sends the photos that no
 * other upload would take along.
 */
@Component({
  selector: 'unsent-notice',
  imports: [
    IonButton,
    IonCard,
    IonCardContent,
    IonItem,
    IonLabel,
    IonList,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  template: `
    <ion-card class="notice">
      <ion-card-content>
        <b>{{ 'GENERAL.ALERTS.attention' | translate }}</b>
        <p>{{ (demo() ? 'HOME.ACCOUNT.info1' : 'HOME.ACCOUNT.info2') | translate }}</p>
        @if (work().length) {
          <p>
            <b>{{ 'HOME.ACCOUNT.unsent' | translate }}</b>
          </p>
          <ng-container *ngTemplateOutlet="lists; context: { $implicit: work() }" />
        }
        @if (!demo()) {
          @if (stock().length) {
            <p>{{ 'HOME.ACCOUNT.stock' | translate }}</p>
            <ng-container *ngTemplateOutlet="lists; context: { $implicit: stock() }" />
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

    <ng-template #lists let-kinds>
      <ion-list lines="full">
        @for (kind of kinds; track kind.name) {
          @let list = opens() ? kind.list : null;
          <ion-item [button]="!!list" [detail]="!!list" (click)="list && open(list)">
            <ion-label>{{ kind.name | translate }} ({{ kind.count }})</ion-label>
          </ion-item>
        }
      </ion-list>
    </ng-template>
  `,
  styles: `
    p {
      margin-block: 8px;
    }
    ion-button {
      margin-inline: 0;
    }
    ion-list {
      margin-inline: -16px;
    }
  `,
})
export class UnsentNoticeComponent {
  private readonly db = inject(DbService);
  private readonly navParams = inject(ParametersService);
  private readonly overlays = inject(OverlaysService);
  private readonly pictures = inject(Pictures);
  private readonly road = inject(UploadRoad);
  private readonly steps = inject(Back);
  private readonly tools = inject(ToolsService);
  private readonly translate = inject(TranslateService);
  private readonly upload = inject(PictureUpload);

  /** The work of the demo can't be uploaded. */
  readonly demo = input(false);
  readonly work = input.required<readonly Unsent[]>();
  /** Unchanged records that lie here all the same. */
  readonly stock = input.required<readonly Unsent[]>();
  /** Those that go up with no record. */
  readonly photos = input.required<readonly QueueRow[]>();
  /** Photos are gone that nobody has sent. */
  readonly changed = output();

  /** The lists can be opened: the menu leads to none either while the account has to be downloaded. */
  protected readonly opens = computed(() => !this.demo() && this.tools.update() !== 'needed');
  /** No list sends them. */
  protected readonly newPlaces = computed(() =>
    this.work().some(({ name }) => ['GENERAL.FM.buildings', 'GENERAL.FM.floors'].includes(name)),
  );

  protected async open(list: string): Promise<void> {
    // what an earlier page handed over must not filter it
    await this.navParams.ParamsReset();
    await this.steps.openOver(list);
  }

  protected async send(): Promise<void> {
    if (this.road.busy()) return;
    const ids = this.photos().map(({ id }) => id);
    if (await this.tried(ids)) await this.letGo(ids);
  }

  /** False when another try may help. */
  private async tried(ids: readonly number[]): Promise<boolean> {
    try {
      await makeDue(this.db, ids);
      return await this.upload.nurbilderhochladen(ids);
    } catch (error) {
      if (error instanceof RefusedPictures) return true;
      await this.upload.tell(error);
      return false;
    }
  }

  /** What the server doesn't take would stay for ever. */
  private async letGo(ids: readonly number[]): Promise<void> {
    const stayed = (await leftPhotos(this.db)).filter(({ id }) => ids.includes(id));
    if (!stayed.length) return this.upload.tellSent();
    const agreed = await this.overlays.confirm(
      this.translate.instant('HOME.ACCOUNT.photosrefused', { n: stayed.length }),
      this.translate.instant('GENERAL.ALERTS.attention'),
      this.translate.instant('GENERAL.BUTTONS.delete'),
    );
    if (!agreed) return;
    await this.pictures.delete(stayed);
    this.changed.emit();
  }
}
