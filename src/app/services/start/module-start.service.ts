import { inject, Injectable } from '@angular/core';

import { Device } from '../../platform/device';
import { Files } from '../../platform/files';
import { DbService } from '../db/db.service';
import { qb } from '../db/statements';
import { escapeText } from '../formats/text';
import { log } from '../log';
import { ModuleService } from '../modules/module.service';
import { PhotoInCamera } from '../pictures/photo-in-camera';
import { ObjectCache } from '../places/objects';
import { markInstallationsAgain } from '../places/register/components-underway';
import { PictureFolders } from '../places/sync/picture-folders';
import { FcmService } from '../push/fcm.service';
import { OverlaysService } from '../screen/overlays.service';
import { CloudAccount } from '../server/cloud';
import { Locks } from '../server/locks';
import { ToolsService } from '../state/tools.service';

/** The second part of the start: what modules and transfers need. The tables are there by now. */
@Injectable({ providedIn: 'root' })
export class ModuleStart {
  readonly #cloud = inject(CloudAccount);
  readonly #db = inject(DbService);
  readonly #device = inject(Device);
  readonly #files = inject(Files);
  readonly #folders = inject(PictureFolders);
  readonly #locks = inject(Locks);
  readonly #modules = inject(ModuleService);
  readonly #objects = inject(ObjectCache);
  readonly #overlays = inject(OverlaysService);
  readonly #photo = inject(PhotoInCamera);
  readonly #push = inject(FcmService);
  readonly #tools = inject(ToolsService);

  #done!: () => void;
  /** A browser can open any page first; one that shows the account waits for this. */
  readonly started = new Promise<void>((resolve) => (this.#done = resolve));

  /** Never fails: what can't be had now is missing, and nothing else. */
  async start(): Promise<void> {
    // first of all: an upload may give its record another id
    this.#photo.storeRestored();
    this.#tools.isIOS.set(this.#device.kind === 'ios');
    this.#tools.isTabletiPad.set(this.#device.isTablet);
    this.#cloud.chargeToken();
    this.#pushSetup();
    await this.#updateFolder().catch((error) => log('Fehler bei App Pfad update', error));
    await this.#objects.getObjekteArray().catch((error) => log('getObjekteArray', error));
    await this.#modules.getModule().catch((error) => log('getModule', error));
    // an upload may have ended with the app
    const marked = this.#db.querybatch(markInstallationsAgain);
    await marked.catch((error) => log('markInstallationsAgain', error));
    await this.#folders.checkBilderStruktur();
    // and so may a download, which keeps its records from others
    void this.#locks.endLeft();
    this.#done();
  }

  /** An update of the operating system may move the data folder. */
  async #updateFolder(): Promise<void> {
    const pfad = `${await this.#files.dataFolder()}Tarvo/`;
    if (pfad === this.#tools.Tarvopfad()) return;
    this.#tools.Tarvopfad.set(pfad);
    await this.#db.query(qb.updateTable('lokal_users').set({ pfad }));
    log('Pfad wurde aktualisiert', pfad);
  }

  /** Only Android leaves it to the app to show a message that comes while it is open. */
  #pushSetup(): void {
    if (this.#device.kind !== 'android') return;
    this.#push.pushMessage.subscribe((message) => {
      log('ANDROID NOTIFICATION', message);
      if (!message.tap) void this.#overlays.presentAlert(escapeText(message.body), message.title);
    });
  }
}
