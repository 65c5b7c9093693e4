import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { Store } from '../../../../platform/store';
import { BeaconsService } from '../../../../services/beacons/beacons.service';
import { DbService } from '../../../../services/db/db.service';
import { Protokoll } from '../../../../services/protokoll';
import { OverlaysService } from '../../../../services/screen/overlays.service';
import { CloudAccount } from '../../../../services/server/cloud';
import { Locks } from '../../../../services/server/locks';
import { ToolsService } from '../../../../services/state/tools.service';
import { UploadRoad } from '../../../../services/transfer/upload/upload-road.service';
import { lossOf } from '../download/unsent-work';
import { AccountProcess } from '../process/account-process.service';
import { DeviceData } from './device-data.service';

const QUESTIONS = {
  logout: { message: 'HOME.ACCOUNT.message2', button: 'GENERAL.BUTTONS.logout' },
  resetdb: { message: 'HOME.ACCOUNT.message1', button: 'GENERAL.BUTTONS.resetdb' },
} as const;

/** For the server to free what was locked, in milliseconds: without a network nobody waits for long. */
const PATIENCE = 5000;

/** Both ways out of an account leave an empty device. */
@Injectable({ providedIn: 'root' })
export class SignOut {
  readonly #beacons = inject(BeaconsService);
  readonly #cloud = inject(CloudAccount);
  readonly #data = inject(DeviceData);
  readonly #db = inject(DbService);
  readonly #locks = inject(Locks);
  readonly #overlays = inject(OverlaysService);
  readonly #process = inject(AccountProcess);
  readonly #protokoll = inject(Protokoll);
  readonly #road = inject(UploadRoad);
  readonly #store = inject(Store);
  readonly #tools = inject(ToolsService);
  readonly #translate = inject(TranslateService);

  /** Nobody is signed in afterwards, unless the user thought better of it. */
  async resetconfirm(reset: keyof typeof QUESTIONS): Promise<void> {
    // its end would speak of records that are gone
    if (this.#road.busy()) return;
    const { message, button } = QUESTIONS[reset];
    const text = (key: string) => this.#translate.instant(key);
    const loss = await lossOf(this.#db, this.#translate);
    const agreed = await this.#overlays.confirm(
      [text(message), loss].filter(Boolean).join('<br><br>'),
      text('GENERAL.ALERTS.attention'),
      text(button),
    );
    if (!agreed) return;
    await this.#process.run(async () => {
      if (reset === 'logout') await this.#protokoll.log('Der Benutzer hat sich abgemeldet');
      await this.#beacons.restWhile(() => this.#reset());
    }, 'HOME.ACCOUNT.message7');
  }

  async #reset(): Promise<void> {
    await this.#data.wipe();
    this.#tools.eingelogt.set(false);
    this.#tools.meldung.set('SERVICES.tools.message1');
    // Colleagues need what was locked here, and only this login can end it.
    const [files] = await Promise.allSettled([
      this.#data.removeFiles(),
      this.#locks.endAll(PATIENCE),
    ]);
    // a token that was refused once may still be good
    for (const key of ['token', 'refusedtoken', 'pss', 'dbupdate']) await this.#store.set(key, '');
    void this.#cloud.signOut();
    if (files.status === 'rejected') throw files.reason;
    await this.#protokoll.log('Die Datenbank wurde zurückgesetzt');
  }
}
