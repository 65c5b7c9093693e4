import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, inject, input, type OnInit, signal } from '@angular/core';
import { IonIcon, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { alertCircleOutline, camera, imagesOutline } from 'ionicons/icons';

import { Camera } from '../../platform/camera';
import { Device } from '../../platform/device';
import { DbService } from '../../services/db/db.service';
import { escapeText } from '../../services/formats/text';
import { log } from '../../services/log';
import {
  maxPictures,
  maybeOnServer,
  type PictureKind,
  type PictureOwner,
} from '../../services/pictures/kinds';
import { writeCount } from '../../services/pictures/owner-count';
import { PhotoInCamera } from '../../services/pictures/photo-in-camera';
import { cameraName, fileName, inSlots } from '../../services/pictures/photo-names';
import { Pictures } from '../../services/pictures/pictures.service';
import type { Picture } from '../../services/pictures/queue';
import { OverlaysService } from '../../services/screen/overlays.service';
import { ConfigurationService } from '../../services/state/configuration.service';
import { reasonOfDevice } from '../../services/screen/reason';
import { ToolsService } from '../../services/state/tools.service';
import { DialogFrameComponent } from '../dialog/dialog-frame.component';
import { DialogRef } from '../dialog/dialog-ref';
import { PhotoTileComponent } from './photo-tile.component';

addIcons({ alertCircleOutline, camera, imagesOutline });

/**
 * The pictures of one record or question: takes, imports and deletes them. Closes with their number,
 * also after a back gesture; with nothing when they couldn't be read.
 */
@Component({
  selector: 'app-camera',
  imports: [
    DialogFrameComponent,
    IonIcon,
    IonToolbar,
    NgTemplateOutlet,
    PhotoTileComponent,
    TranslatePipe,
  ],
  templateUrl: './camera.page.html',
  styleUrl: './camera.page.css',
})
export class CameraPage implements OnInit {
  readonly dialog = inject<DialogRef<{ bilder: number }>>(DialogRef);
  private readonly camera = inject(Camera);
  private readonly configuration = inject(ConfigurationService);
  private readonly db = inject(DbService);
  private readonly device = inject(Device);
  private readonly overlays = inject(OverlaysService);
  private readonly pictures = inject(Pictures);
  private readonly shots = inject(PhotoInCamera);
  private readonly tools = inject(ToolsService);
  private readonly translate = inject(TranslateService);

  /** Whose pictures they are: the fields of `PictureOwner`. */
  readonly pfad = input.required<PictureKind>();
  readonly id = input(0);
  readonly onlineid = input(0);
  readonly objekt_id = input(0);
  readonly itemid = input(0);
  readonly part = input(false);
  /** How many there may be; without it what is configured for their kind. */
  readonly max = input<number>();

  /**
   * Hears of every photo that was stored or deleted, at once: the app may end in the camera. The number
   * is missing when they can't be read.
   */
  readonly changed = input<(bilder?: number) => unknown>(() => undefined);

  private readonly owner = computed<PictureOwner>(() => ({
    pfad: this.pfad(),
    id: this.id(),
    onlineid: this.onlineid(),
    objekt_id: this.objekt_id(),
    itemid: this.itemid(),
    part: this.part(),
  }));
  protected readonly limit = computed(() => this.max() ?? maxPictures(this.pfad(), this.conf));
  protected readonly slotMode = computed(
    () => ['anlagen', 'teile'].includes(this.pfad()) && Number(this.conf('bilderoptionen')) === 1,
  );

  protected readonly shown = signal<readonly Picture[] | undefined>(undefined);
  protected readonly unreadable = signal(false);
  protected readonly maybeThere = computed(() => maybeOnServer(this.owner()));
  protected readonly nophoto = computed(
    () => `MODALS.camera.${this.maybeThere() ? 'nonehere' : 'nophoto'}`,
  );
  protected readonly slots = computed(() => inSlots(this.shown() ?? []));
  protected readonly free = computed(() =>
    Math.max(0, this.limit() - (this.shown()?.length ?? this.limit())),
  );

  private taken = 0;
  private busy = false;

  ngOnInit(): void {
    void this.getfiles();
  }

  /** Takes one photo, for a slot if one is named. */
  protected make(slot = ''): Promise<void> {
    return this.once(() =>
      this.shots.take(this.owner(), slot, this.tools.bilderauflosung(), (photo) => {
        this.overlays.dowait();
        const oname = cameraName(this.device.kind, ++this.taken);
        return this.store([{ photo, name: fileName(slot, Date.now()), oname }]);
      }),
    );
  }

  protected getfromgallery(slot = ''): Promise<void> {
    return this.once(async () => {
      const progress = (n: number, t: number) => {
        this.overlays.dowait();
        this.overlays.setwait(this.text('MODALS.camera.importing', { n, t }));
      };
      const { pictures, leftOut } = await this.camera.pick(slot ? 1 : this.free(), progress);
      const time = Date.now();
      await this.store(pictures.map((photo, i) => ({ photo, name: fileName(slot, time, i) })));
      if (leftOut)
        await this.overlays.presentAlert(this.text('MODALS.camera.leftout', { n: leftOut }));
    });
  }

  protected async delPhoto(picture: Picture): Promise<void> {
    const agreed = await this.overlays.confirm(
      this.text('MODALS.camera.delete.message'),
      this.text('MODALS.camera.delete.header'),
      this.text('GENERAL.BUTTONS.delete'),
    );
    if (!agreed) return;
    await this.once(async () => {
      this.overlays.dowait();
      try {
        await this.pictures.delete([picture]);
      } catch (error) {
        log('delPhoto', error);
        await this.overlays.presentAlert(this.text('MODALS.camera.notdeleted'));
      }
      await this.getfiles();
      await this.changed()(this.shown()?.length);
    });
  }

  protected closeModal(): void {
    this.dialog.close(this.dialog.result);
  }

  /** One after the other, and none is lost because of another one. */
  private async store(
    photos: readonly { photo: Blob | string; name: string; oname?: string }[],
  ): Promise<void> {
    if (!photos.length) return;
    let failed = 0;
    let reason = '';
    for (const { photo, name, oname } of photos)
      await this.pictures.add(this.owner(), photo, name, oname).catch((error) => {
        log('store', error);
        reason = escapeText(error);
        failed++;
      });
    await this.getfiles();
    if (failed < photos.length) await this.changed()(this.shown()?.length);
    if (failed)
      await this.overlays.presentAlert(this.text('MODALS.camera.notstored', { n: failed, reason }));
  }

  /** Pictures that can't be read are not "no pictures": no count changes then. */
  private async getfiles(): Promise<void> {
    const owner = this.owner();
    try {
      const found = await this.pictures.list(owner);
      if (!found.length) await this.pictures.initfolders(owner);
      this.shown.set(found);
      this.unreadable.set(false);
      this.dialog.result = { bilder: found.length };
      await writeCount(this.db, owner, found).catch((error) => log('bilder', error));
    } catch (error) {
      log('getfiles', error);
      this.shown.set(undefined);
      this.unreadable.set(true);
      this.dialog.result = undefined;
    }
  }

  /** A second tap meanwhile does nothing, and what goes wrong is told. */
  private async once(step: () => Promise<void>): Promise<void> {
    if (this.busy) return;
    this.busy = true;
    try {
      await step();
    } catch (error) {
      log('camera', error);
      await this.overlays.presentAlert(reasonOfDevice(this.translate, error));
    } finally {
      this.overlays.stopwait();
      this.busy = false;
    }
  }

  private readonly conf = (key: string) => this.configuration.getConfvalue(key);

  private text(key: string, values?: object): string {
    return this.translate.instant(key, values);
  }
}
