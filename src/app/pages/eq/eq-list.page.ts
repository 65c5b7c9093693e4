import { Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { cloudOfflineOutline, radioOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/bar/bar-button.component';
import { ScanButtonComponent } from '../../components/code/scan-button.component';
import { DialogService } from '../../components/dialog/dialog.service';
import type { Equipment } from '../../services/equipment/equipment';
import { TagSearch } from '../../services/rfid/tag-search';
import type { Tagged } from '../../services/rfid/tagged';
import { ConfigurationService } from '../../services/state/configuration.service';
import { DownloadSearch } from '../../services/transfer/download/download-search';
import { onChosen } from '../../services/unfinished/unfinished.service';
import { ModuleListComponent } from '../list/module-list.component';
import { StockPage, type WantedRecord } from '../list/stock-page';
import { equipmentDownload } from './eq-download';
import { EqEditPage } from './eq-form.page';
import { EQUIPMENT_STOCK } from './eq-stock';
import { TagSearchCardComponent } from './tag-search-card.component';

addIcons({ cloudOfflineOutline, radioOutline });

/** The equipment on the device, and the ways to more of it. */
@Component({
  selector: 'app-eq-liste',
  imports: [
    BarButtonComponent,
    ModuleListComponent,
    ScanButtonComponent,
    TagSearchCardComponent,
    TranslatePipe,
  ],
  templateUrl: './eq-list.page.html',
  providers: [TagSearch],
})
export class EqListePage extends StockPage<Equipment> {
  private readonly dialogs = inject(DialogService);
  protected readonly tags = inject(TagSearch);

  protected readonly kind = EQUIPMENT_STOCK;
  protected readonly deleteQuestion = 'EQUIPMENT.message9';
  protected readonly search = new DownloadSearch(equipmentDownload((row) => this.open(row)));
  /** New items can be made here. */
  protected readonly bearbeiten =
    Number.parseInt(inject(ConfigurationService).getConfvalue('lager_edit')) === 1;

  constructor() {
    super();
    onChosen(({ record_id: id, opened }) => this.editEquipment(id ? { id } : opened));
  }

  /** The item with the tag, or a new one for it. */
  protected openTagged({ id, rfid, barcode, free }: Tagged): Promise<void> {
    if (free) return this.editEquipment({ rfid });
    return id ? this.editEquipment({ id }) : this.open({ barcode, rfid });
  }

  protected async open(wanted: WantedRecord): Promise<void> {
    const found = await this.find(wanted);
    if (!found) return;
    const { record: eq, scanned } = found;
    const sent = { eq, takeOver: () => this.takeOver(eq) };
    await this.editEquipment(found.sent ? { sent, scanned } : { id: eq.id, scanned });
  }

  /** Without anything given, a new item. */
  protected async editEquipment(
    opened: Parameters<typeof this.dialogs.openDialog<EqEditPage>>[1] = {},
  ): Promise<void> {
    if (this.road.busy()) return;
    await this.tags.during(() => this.dialogs.openDialog(EqEditPage, opened));
    await this.loadElemente();
  }
}
