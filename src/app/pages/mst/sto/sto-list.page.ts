/*
 * Lists the faults stored on the device and opens the forms that create or change them. At
 * construction it takes the caller, which names an element when another page has asked for its
 * faults; the hint, the query and the start of a new fault all depend on it. A form that was left
 * unfinished and is chosen again comes in through the callback in the constructor, which hands it
 * to the same methods as a fresh start. After the fault form or the quick entry closes, the list
 * is read again.
 */
import { Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { micOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../../components/bar/bar-button.component';
import { DialogService } from '../../../components/dialog/dialog.service';
import { ELEMENTS } from '../../../services/elements/kinds';
import { ConfigurationService } from '../../../services/state/configuration.service';
import { type FaultInfo, ParametersService } from '../../../services/state/parameters.service';
import { DownloadSearch } from '../../../services/transfer/download/download-search';
import { onChosen } from '../../../services/unfinished/unfinished.service';
import { ModuleListComponent } from '../../list/module-list.component';
import { RecordListPage } from '../../list/record-list-page';
import type { EntryRow } from '../../list/rows/rows';
import { AuswahlhelperModal } from '../auswahlhelper/auswahlhelper.modal';
import { begunAgain } from '../elements';
import { emptyHint } from '../open-list.service';
import { stoDownload } from './sto-download';
import { MstStoEditPage } from './sto-form.page';
import { localFaults, stoCaller } from './sto-list-data';
import { SpracheingabePage } from './sto-quick.page';

addIcons({ micOutline });

/** The faults on the device: all of them, or those of the element that another page has opened. */
@Component({
  selector: 'app-mst-sto',
  imports: [BarButtonComponent, ModuleListComponent, TranslatePipe],
  templateUrl: './sto-list.page.html',
})
export class MstStoPage extends RecordListPage {
  private readonly dialogs = inject(DialogService);

  protected readonly kind = { element: 'stoerungen' } as const;
  protected readonly deleteQuestion = 'STO.LIST.message2';
  /**
   * Has to stand before `hint`, which reads it while the fields are initialised.
   */
  protected readonly caller = stoCaller(inject(ParametersService));
  protected readonly hint = `STO.LIST.${emptyHint(this.caller)}`;
  protected readonly search = new DownloadSearch(stoDownload());
  protected readonly farbe = 'mst';
  /** Also those of faults from checks: they went up from here, and not everybody has those modules. */
  protected readonly pictures = ELEMENTS.stoerungen.bilder;
  /** What faults of the quick entry are on without a scan; there is none without it. */
  protected readonly mststandardobjekt =
    Number.parseInt(inject(ConfigurationService).getConfvalue('stostandardobjekt')) || 0;

  constructor() {
    super();
    // The quick entry is tested first: its forms carry `record_id` 0, so further down they would
    // be taken for a new fault.
    onChosen((left) => {
      if ('quick' in left.opened) return this.mstdiktieren();
      if (left.record_id) return this.editElement({ stoid: left.record_id });
      const begun = begunAgain<FaultInfo>(left);
      return begun ? this.editElement(begun) : this.createMst();
    });
  }

  protected readElemente(): Promise<EntryRow[]> {
    // Without a caller `where` is undefined, and `localFaults` then filters by nothing.
    return localFaults(this.db, this.translate, this.caller?.where);
  }

  protected async createMst(): Promise<void> {
    if (this.road.busy()) return;
    // The element is known already, so the helper that asks for one is skipped.
    if (this.caller) return this.editElement(this.caller.start);
    const { farbe } = this;
    const chosen = await this.dialogs.openDialog(
      AuswahlhelperModal,
      { typmst: 'sto', farbe },
      { fades: false },
    );
    // Closing the helper without a choice ends here, with no form and no reading of the list.
    if (!chosen?.selectedItem) return;
    const { typ, mstname, selectedItem, objekt_id: selectedObjekt_id } = chosen;
    await this.editElement({ typ, mstname, selectedItem, selectedObjekt_id });
  }

  /** Opens the form of the fault `stoid`, or of a new one on an element. */
  protected async editElement(info: Partial<FaultInfo>): Promise<void> {
    // Asked again although `createMst` has asked: its helper may have been open for a while since.
    if (this.road.busy()) return;
    await this.dialogs.openDialog(MstStoEditPage, info);
    await this.loadElemente();
  }

  protected async mstdiktieren(): Promise<void> {
    if (this.road.busy()) return;
    const { farbe, mststandardobjekt } = this;
    // A setting that doesn't begin with a number arrives here as 0, because `parseInt` gives NaN.
    await this.dialogs.openDialog(SpracheingabePage, { typ: 'sto', farbe, mststandardobjekt });
    await this.loadElemente();
  }
}
