import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { Camera } from '../../platform/camera';
import { Device } from '../../platform/device';
import { Store } from '../../platform/store';
import { DbService } from '../db/db.service';
import { escapeText } from '../formats/text';
import { log } from '../log';
import { ChangeMarks } from '../places/register/change-marks.service';
import { OverlaysService } from '../screen/overlays.service';
import { ConfigurationService } from '../state/configuration.service';
import type { PictureOwner } from './kinds';
import { cameraName, fileName } from './photo-names';
import { Pictures } from './pictures.service';

const KEY = 'foto_unterwegs';

/**
 * Phones may end the app while its camera is open. Whose photo it takes is remembered: on Android the next
 * start can store it, in a browser it can only say so.
 */
@Injectable({ providedIn: 'root' })
export class PhotoInCamera {
  readonly #camera = inject(Camera);
  readonly #changes = inject(ChangeMarks);
  readonly #configuration = inject(ConfigurationService);
  readonly #db = inject(DbService);
  readonly #device = inject(Device);
  readonly #overlays = inject(OverlaysService);
  readonly #pictures = inject(Pictures);
  readonly #store = inject(Store);
  readonly #translate = inject(TranslateService);

  /** Takes a photo for the owner, as `Camera.take` does. One that the user has taken goes to `store`. */
  async take(
    owner: PictureOwner,
    slot: string,
    quality: number,
    store: (photo: string) => Promise<void>,
  ): Promise<void> {
    const noted = this.#store.set(KEY, JSON.stringify({ owner, slot }));
    // a browser opens its camera right after the tap only
    if (this.#camera.endsApp) await noted;
    else noted.catch((error) => log('take', error));
    try {
      const photo = await this.#camera.take(quality);
      if (photo) await store(photo);
    } finally {
      await this.#store.remove(KEY).catch((error) => log('take', error));
    }
  }

  /** To be called at the start, as soon as the tables are there: the photo waits until then. */
  storeRestored(): void {
    if (this.#device.kind === 'web' && this.#store.get(KEY)) void this.#tellCutShort();
    this.#camera.restored.subscribe(async ({ photo, error }) => {
      try {
        if (error) throw new Error(error);
        if (!photo) return;
        await this.#add(photo);
        await this.#overlays.presentAlert(this.#translate.instant('MODALS.camera.restored'));
      } catch (failure) {
        log('appRestoredResult', failure);
        const values = { n: 1, reason: escapeText(failure) };
        await this.#overlays.presentAlert(
          this.#translate.instant('MODALS.camera.notstored', values),
        );
      }
    });
  }

  async #tellCutShort(): Promise<void> {
    await this.#overlays.presentAlert(this.#translate.instant('MODALS.camera.cutshort'));
    await this.#store.remove(KEY).catch((error) => log('cutshort', error));
  }

  async #add(photo: string): Promise<void> {
    const { owner, slot }: { owner: PictureOwner; slot: string } = JSON.parse(
      this.#store.get(KEY)!,
    );
    const oname = cameraName(this.#device.kind, 1);
    await this.#pictures.add(owner, photo, fileName(slot, Date.now()), oname);
    await this.#count(owner).catch((error) => log('bilder', error));
  }

  async #count(owner: PictureOwner): Promise<void> {
    // hardly any start needs it
    const { countRestored } = await import('./restored-count');
    const demands = this.#configuration.getConfvalue('qsfotobemerkungverpflichten') === '1';
    await countRestored(this.#db, owner, await this.#pictures.list(owner), demands, this.#changes);
  }
}
