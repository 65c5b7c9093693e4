import { Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { cloudOfflineOutline, radioOutline } from 'ionicons/icons';

import { DialogService } from '../../components/dialog/dialog.service';
import { BarButtonComponent } from '../../components/helpers/bar/bar-button.component';
import { ScanButtonComponent } from '../../components/helpers/code/scan-button.component';
import { equipmentOnServer, storedEquipment } from '../../services/equipment/equipment';
import { TagSearch } from '../../services/rfid/tag-search';
import type { Tagged } from '../../services/rfid/tagged';
import { Server } from '../../services/server/call';
import { ConfigurationService } from '../../services/tools/configuration.service';
import { DownloadRoad } from '../../services/transfer/download-road.service';
import { DownloadSearch } from '../../services/transfer/download-search';
import type { FoundRecord } from '../list/found-records';
import { ModuleListComponent } from '../list/module-list.component';
import type { EntryRow } from '../list/rows';
import { StockPage } from '../list/stock-page';
import { MstUpload } from '../mst/mst-upload.service';
import { equipmentDownload } from './eq-download';
import { EqEditPage } from './eq-edit.page';
import { EQUIPMENT_STOCK } from './eq-stock';
import { TagSearchCardComponent } from './tag-search-card.component';

addIcons({ cloudOfflineOutline, radioOutline });

/** Which item is wanted: one in the results of the search, that with a tag, or any with the code. */
type Wanted = Pick<FoundRecord, 'barcode'> & { readonly id?: number; readonly rfid?: string };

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
  templateUrl: './eq-liste.page.html',
  providers: [TagSearch],
})
export class EqListePage extends StockPage {
  private readonly dialogs = inject(DialogService);
  private readonly downloads = inject(DownloadRoad);
  private readonly server = inject(Server);
  protected readonly tags = inject(TagSearch);
  private readonly upload = inject(MstUpload);

  protected readonly kind = EQUIPMENT_STOCK;
  protected readonly deleteQuestion = 'EQUIPMENT.message9';
  protected readonly search = new DownloadSearch(equipmentDownload((row) => this.open(row)));
  /** New items can be made here. */
  protected readonly bearbeiten =
    Number.parseInt(inject(ConfigurationService).getConfvalue('lager_edit')) === 1;

  protected deleteRecord({ id }: EntryRow): Promise<void> {
    return this.deletion.delEquipment([id], true);
  }

  protected send(ids: readonly number[]): Promise<void> {
    return this.upload.upload('equipment', ids);
  }

  /** The item with the tag, or a new one for it. */
  protected openTagged({ id, rfid, barcode, free }: Tagged): Promise<void> {
    if (free) return this.editEquipment({ rfid });
    return id ? this.editEquipment({ id }) : this.open({ barcode, rfid });
  }

  /** Opens the item on the device, or the server's. */
  protected async open({ id, barcode, rfid }: Wanted): Promise<void> {
    const here = id
      ? await storedEquipment(this.db, 'online_id', id)
      : !rfid && (await storedEquipment(this.db, 'barcode', barcode ?? ''));
    const scanned = !id;
    if (here) return this.editEquipment({ id: here.id, scanned });
    const answer = await this.downloads.ask(async () => {
      const sent = equipmentOnServer(this.server, barcode, { id, rfid });
      // with the whole stock here it needs no connection to know that there is none
      return { sent: await (this.offline() ? sent.catch(() => undefined) : sent) };
    });
    if (!answer) return;
    const { sent } = answer;
    if (!sent) return this.tell(id || rfid ? 'EQUIPMENT.sharedcode' : 'EQUIPMENT.message2', 'info');
    // it may have got another code here
    const copy = await storedEquipment(this.db, 'online_id', sent.id);
    await this.editEquipment(copy ? { id: copy.id, scanned } : { sent, scanned });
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
