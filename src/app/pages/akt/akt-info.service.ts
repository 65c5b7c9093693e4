import { inject, Injectable } from '@angular/core';

import { PopuphelperPage } from '../../components/activity/aktinfo.page';
import { DialogService } from '../../components/dialog/dialog.service';
import type { Aktdata } from '../../services/activities/offered';
import { Server } from '../../services/server/call';
import { DownloadRoad } from '../../services/transfer/download/download-road.service';

/** What the server knows of an activity. */
@Injectable({ providedIn: 'root' })
export class AktInfo {
  readonly #dialogs = inject(DialogService);
  readonly #road = inject(DownloadRoad);
  readonly #server = inject(Server);

  async getAktInfo(akt_id: number): Promise<void> {
    const data = await this.#road.ask(() => this.#server.call<Aktdata>('getAKTInfo', { akt_id }));
    if (data) await this.showAlertAkt(data, 'akt');
  }

  /** For details that are at hand already: of a one-time activity, or of a periodical one. */
  async showAlertAkt(aktdata: Aktdata, typ: 'akt' | 'rma'): Promise<void> {
    await this.#dialogs.openPopover(PopuphelperPage, { typ, aktdata });
  }
}
