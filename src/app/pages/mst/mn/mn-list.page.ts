import { Component, inject } from '@angular/core';

import { DialogService } from '../../../components/dialog/dialog.service';
import { ModuleService } from '../../../services/modules/module.service';
import { ConfigurationService } from '../../../services/state/configuration.service';
import { type MeasureInfo, ParametersService } from '../../../services/state/parameters.service';
import { DownloadSearch } from '../../../services/transfer/download/download-search';
import { onChosen } from '../../../services/unfinished/unfinished.service';
import { ModuleListComponent } from '../../list/module-list.component';
import { RecordListPage } from '../../list/record-list-page';
import { begunAgain } from '../elements';
import { AuswahlhelpermnModal } from './auswahlhelpermn.modal';
import { mnCaller } from './mn-caller';
import { mnDownload } from './mn-download';
import { MnEditPage } from './mn-form.page';
import { localMeasures, measuresOf, type MnListRow } from './mn-list-data';

/**
 * The measures on the device: all of them by their origin, or those of what another page evaluates.
 * Only standard measures are made, sent and taken over here.
 */
@Component({
  selector: 'app-mn-liste',
  imports: [ModuleListComponent],
  templateUrl: './mn-list.page.html',
})
export class MnListePage extends RecordListPage<MnListRow> {
  private readonly dialogs = inject(DialogService);
  private readonly modules = inject(ModuleService);

  protected readonly kind = { element: 'massnahmen' } as const;
  protected readonly deleteQuestion = 'MN.LIST.message6';
  protected readonly caller = mnCaller(inject(ParametersService));
  protected readonly search = new DownloadSearch(mnDownload());
  protected readonly farbe = 'qs';
  /** Standard measures are made here. */
  protected readonly standard =
    !this.caller &&
    Number(inject(ConfigurationService).getConfvalue('linkmassnahmenanzeigen')) === 1;
  protected readonly hint = `MN.LIST.${this.caller ? 'noneofelement' : this.standard ? 'none' : 'nonefromchecks'}`;

  constructor() {
    super();
    onChosen((left) =>
      left.record_id
        ? this.open({ mid: left.record_id })
        : this.mnCreate(begunAgain<MeasureInfo>(left)),
    );
  }

  protected readElemente(): Promise<MnListRow[]> {
    if (this.caller) return measuresOf(this.db, this.caller.where);
    const has = { standard: this.standard, module: this.modules.module() };
    return localMeasures(this.db, this.translate, has);
  }

  protected async mnCreate(given = this.caller?.start): Promise<void> {
    if (this.road.busy()) return;
    const { farbe } = this;
    const start = given ?? (await this.dialogs.openDialog(AuswahlhelpermnModal, { farbe }));
    if (start) await this.open(start);
  }

  protected editElement(row: MnListRow): Promise<void> {
    const { id: mid, catid, mn_art: reftyp, aid: refid, komp } = row;
    return this.open({ mid, catid, reftyp, refid, komp });
  }

  private async open(info: Partial<MeasureInfo>): Promise<void> {
    if (this.road.busy()) return;
    await this.dialogs.openDialog(MnEditPage, info);
    await this.loadElemente();
  }
}
