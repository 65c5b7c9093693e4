import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { environment } from '../../../../../environments/environment';
import { DialogService } from '../../../../components/dialog/dialog.service';
import { Files } from '../../../../platform/files';
import type { Records } from '../../../../platform/sqlite/records';
import { Store } from '../../../../platform/store';
import { BeaconsService } from '../../../../services/beacons/beacons.service';
import { DbService, type Tx } from '../../../../services/db/db.service';
import { FOREIGN, getTabellen, restore, type Tables } from '../../../../services/db/dump';
import { qb } from '../../../../services/db/statements';
import { escapeText } from '../../../../services/formats/text';
import { ModuleService } from '../../../../services/modules/module.service';
import { picturePath } from '../../../../services/pictures/queue';
import { ObjectCache } from '../../../../services/places/objects';
import { OverlaysService } from '../../../../services/screen/overlays.service';
import { UserService } from '../../../../services/server/user';
import { ConfigurationService } from '../../../../services/state/configuration.service';
import { ToolsService } from '../../../../services/state/tools.service';
import { UnguardedRecords } from '../../../../services/transfer/before/unguarded.service';
import { UploadRoad } from '../../../../services/transfer/upload/upload-road.service';
import { raiseCounters } from '../download/counters';
import { lossOf } from '../download/unsent-work';
import { AccountProcess } from '../process/account-process.service';
import { BackupsPage } from './backups.page';

/** SQLite's own table of automatic ids. Inserts into the others write it too, so it comes last. */
const SEQUENCE = 'sqlite_sequence';

/** Puts a backup in place of everything that is on the device. */
@Injectable({ providedIn: 'root' })
export class Restore {
  readonly #beacons = inject(BeaconsService);
  readonly #configuration = inject(ConfigurationService);
  readonly #db = inject(DbService);
  readonly #dialogs = inject(DialogService);
  readonly #files = inject(Files);
  readonly #modules = inject(ModuleService);
  readonly #objects = inject(ObjectCache);
  readonly #overlays = inject(OverlaysService);
  readonly #process = inject(AccountProcess);
  readonly #road = inject(UploadRoad);
  readonly #store = inject(Store);
  readonly #tools = inject(ToolsService);
  readonly #translate = inject(TranslateService);
  readonly #unguarded = inject(UnguardedRecords);
  readonly #users = inject(UserService);

  /** Lets the user choose one of the server's backups. */
  async doShowBackups(): Promise<boolean> {
    const backup = await this.#dialogs.openDialog(BackupsPage);
    return !!backup && this.vollrestore(backup);
  }

  /** Completes with true when the backup was restored; otherwise nothing has changed. */
  async vollrestore(backup: Blob): Promise<boolean> {
    // the server's ids would go to records of the backup
    if (this.#road.busy()) return false;
    const loss = await lossOf(this.#db, this.#translate);
    if (loss && !(await this.#confirm(loss))) return false;
    const work = () => this.#beacons.restWhile(() => this.#restore(backup));
    const restored = await this.#process.run(work, 'HOME.ACCOUNT.notrestored');
    if (restored) {
      const n = await this.#photosElsewhere();
      const photos = n
        ? `.<br><br>${this.#translate.instant('HOME.ACCOUNT.photosmissing', { n })}`
        : '';
      await this.#overlays.presentAlert(
        this.#translate.instant('HOME.ACCOUNT.message6') + photos,
        this.#translate.instant('GENERAL.ALERTS.info'),
      );
    }
    return restored;
  }

  /** A backup holds their queue alone: the files are where they were taken, or on the server by now. */
  async #photosElsewhere(): Promise<number> {
    const queue = qb.selectFrom('bilder_protokoll').select(['pfad', 'fname']);
    let elsewhere = 0;
    for (const photo of (await this.#db.query(queue)).rows)
      if (!(await this.#files.entry(picturePath(photo)).catch(() => undefined))) elsewhere++;
    return elsewhere;
  }

  #confirm(loss: string): Promise<boolean> {
    return this.#overlays.confirm(
      loss,
      this.#translate.instant('GENERAL.ALERTS.attention'),
      this.#translate.instant('HOME.ACCOUNT.restorebackup'),
    );
  }

  async #restore(backup: Blob): Promise<void> {
    const url = environment.restoreUrl || (this.#store.get('serverurl') ?? '');
    const tables = await getTabellen(this.#db);
    await this.#read(backup, async (records) => {
      this.#check(records, tables);
      await this.#db.transaction(async (tx) => {
        await replaceAll(tx, records, tables, url);
        await raiseCounters(tx, this.#files);
        await this.#unguarded.noteRestored(tx);
      });
    });
    // the next start drops a login that isn't stored with the name of the signed-in user
    const { username } = await this.#users.returnUser();
    await this.#store.set('usr', username);
    await this.#store.set('serverurl', url);
    await this.#follow();
  }

  async #read(backup: Blob, work: (records: Records) => Promise<void>): Promise<void> {
    try {
      await this.#db.withRecords(backup, work);
    } catch (error) {
      if (!(error instanceof SyntaxError)) throw error;
      throw new Error(this.#translate.instant('HOME.ACCOUNT.backupdamaged'), { cause: error });
    }
  }

  /** Every backup of the app holds its user. What this version of the app doesn't know would be lost. */
  #check({ lists, rest }: Records, tables: Tables): void {
    // something else in place of a table's rows would leave it empty
    if (Object.keys(rest).some((table) => tables.has(table))) {
      throw new Error(this.#translate.instant('HOME.ACCOUNT.backupdamaged'));
    }
    if (!lists['lokal_users']?.count) {
      throw new Error(this.#translate.instant('HOME.ACCOUNT.backupforeign'));
    }
    const unknown = Object.entries(lists).flatMap(([table, { columns }]) => {
      const known = table === FOREIGN ? columns : tables.get(table);
      return known ? columns.filter((column) => !known.includes(column)) : [table];
    });
    if (unknown.length) {
      const names = escapeText(unknown.join(', '));
      throw new Error(this.#translate.instant('HOME.ACCOUNT.backupunknown', { names }));
    }
  }

  /** What the app holds in memory follows the restored data. */
  async #follow(): Promise<void> {
    this.#tools.userId.set(await this.#configuration.returnUserId());
    this.#configuration.clearRechte();
    await this.#configuration.loadAccount();
    await this.#modules.getModule();
    await this.#objects.getObjekteArray();
  }
}

async function replaceAll(tx: Tx, records: Records, tables: Tables, url: string): Promise<void> {
  const device = await tx.query(qb.selectFrom('lokal_users').select(['password', 'pfad']));
  const names = [...tables.keys()].filter((table) => table !== SEQUENCE);
  for (const table of [...names, SEQUENCE]) {
    await tx.querybatch([{ sql: `DELETE FROM ${table}`, parameters: [] }]);
    await restore(tx, records, { table, columns: tables.get(table) ?? [] });
  }
  // The login and the folder are those of this device, not of the one that sent the backup.
  await tx.query(qb.updateTable('lokal_users').set({ ...device.rows[0], url }));
}
