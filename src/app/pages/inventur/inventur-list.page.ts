import { Component, inject, signal } from '@angular/core';

import { escapeText } from '../../services/formats/text';
import { InventoryCount } from '../../services/inventories/count.service';
import { cutOff } from '../../services/inventories/marks';
import { getsummary } from '../../services/inventories/stored-summary';
import type { Summary } from '../../services/inventories/summary';
import { log } from '../../services/log';
import { ModuleService } from '../../services/modules/module.service';
import { Locks } from '../../services/server/locks';
import { DownloadSearch } from '../../services/transfer/download/download-search';
import { stockIsHere } from '../../services/transfer/download/stock-rows';
import { ListPage } from '../list/list-page';
import { ModuleListComponent } from '../list/module-list.component';
import { InventoryUpload } from './inventory-upload.service';
import { type InventoryRow, localInventories } from './inventur-data';
import { inventoryDownload } from './inventur-download';
import { InventurRunComponent } from './inventur-run.component';
import { InventurSummaryComponent } from './inventur-summary.component';

/** The inventories on the device. They count the whole stock of equipment, which has to be there. */
@Component({
  selector: 'app-inventur-liste',
  imports: [InventurRunComponent, InventurSummaryComponent, ModuleListComponent],
  templateUrl: './inventur-list.page.html',
  providers: [InventoryCount],
})
export class InventurListePage extends ListPage<InventoryRow> {
  private readonly count = inject(InventoryCount);
  private readonly locks = inject(Locks);
  protected readonly modules = inject(ModuleService);
  private readonly upload = inject(InventoryUpload);

  protected readonly kind = { element: 'inventur' } as const;
  protected readonly deleteQuestion = 'INVENTORY.message9';
  protected readonly search = new DownloadSearch(inventoryDownload());
  /** The whole stock of equipment is on the device. */
  protected readonly stock = signal(false);
  /** What is counted, or shown in its summary. */
  protected readonly counted = signal<InventoryRow | undefined>(undefined);
  protected readonly summary = signal<{ title: string; summary: Summary } | undefined>(undefined);

  protected async readElemente(): Promise<InventoryRow[]> {
    this.stock.set(await stockIsHere(this.db, 'equipment'));
    return this.stock() ? localInventories(this.db) : [];
  }

  /** A count that was cut off comes first: what was marked has to be saved before it can go up. */
  protected override async loadElemente(): Promise<void> {
    await super.loadElemente();
    const id = await cutOff(this.db);
    const row = this.elemente().find((each) => each.id === id);
    if (row && !this.counted() && !this.summary()) await this.scanrfid(row);
  }

  /** Others can count it again then, so its lock has to end first. */
  protected async deleteRecord({ id }: InventoryRow): Promise<void> {
    this.overlays.dowait();
    try {
      await this.locks.release('inventur', [id]);
      await this.deletion.deleteInventories([id]);
    } catch (error) {
      log('delElement', error);
      const failed = this.translate.instant('INVENTORY.notdeleted');
      await this.overlays.presentAlert(`${failed}: ${escapeText(error)}`);
    } finally {
      this.overlays.stopwait();
    }
  }

  protected send(ids: readonly number[]): Promise<void> {
    return this.upload.upload(ids);
  }

  protected async scanrfid(row: InventoryRow): Promise<void> {
    if (this.road.busy()) return;
    await this.count.open(row);
    this.counted.set(row);
  }

  protected async getsummary(row: InventoryRow): Promise<void> {
    this.summary.set({ title: row.title, summary: await getsummary(this.db, row) });
  }

  protected async backtoListe(): Promise<void> {
    this.counted.set(undefined);
    this.summary.set(undefined);
    await this.loadElemente();
  }
}
