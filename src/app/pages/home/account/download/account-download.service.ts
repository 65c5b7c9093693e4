import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { Files } from '../../../../platform/files';
import type { Records } from '../../../../platform/sqlite/records';
import { Store } from '../../../../platform/store';
import { BeaconsService } from '../../../../services/beacons/beacons.service';
import { DbService, type Tx } from '../../../../services/db/db.service';
import { type BatchElement, qb } from '../../../../services/db/statements';
import { LanguageService } from '../../../../services/language/language.service';
import { ModuleService } from '../../../../services/modules/module.service';
import { Pictures } from '../../../../services/pictures/pictures.service';
import { ObjectCache } from '../../../../services/places/objects';
import { markInstallationsAgain } from '../../../../services/places/register/components-underway';
import { StrayComponents } from '../../../../services/places/stray-components';
import { UpdateRun } from '../../../../services/places/sync/update-run.service';
import { Protokoll } from '../../../../services/protokoll';
import { OverlaysService } from '../../../../services/screen/overlays.service';
import { Server } from '../../../../services/server/call';
import { ServerConnection } from '../../../../services/server/connection';
import { Requests } from '../../../../services/server/request';
import { ConfigurationService } from '../../../../services/state/configuration.service';
import { ToolsService } from '../../../../services/state/tools.service';
import { UnclearUploads } from '../../../../services/transfer/before/unclear-uploads.service';
import { RecordPost } from '../../../../services/transfer/upload/record-post.service';
import { UploadResults } from '../../../../services/transfer/upload/upload-results';
import { Backups } from '../backups/backups.service';
import { AccountProcess } from '../process/account-process.service';
import { ACCOUNT_LISTS } from './account-lists';
import { raiseCounters } from './counters';
import { marksAgain } from './device-marks';
import { keepWork, keptIds, keptPlaces, noteAccount, restoreWork } from './kept-work';

/** The server gathers the whole account before its answer begins. */
const patience = 600_000;

/** Replaces the account on the device by that of the server. Unsent work outlives it. */
@Injectable({ providedIn: 'root' })
export class AccountDownload {
  readonly #backups = inject(Backups);
  readonly #beacons = inject(BeaconsService);
  readonly #configuration = inject(ConfigurationService);
  readonly #connection = inject(ServerConnection);
  readonly #db = inject(DbService);
  readonly #files = inject(Files);
  readonly #language = inject(LanguageService);
  readonly #modules = inject(ModuleService);
  readonly #objects = inject(ObjectCache);
  readonly #overlays = inject(OverlaysService);
  readonly #pictures = inject(Pictures);
  readonly #post = inject(RecordPost);
  readonly #process = inject(AccountProcess);
  readonly #protokoll = inject(Protokoll);
  readonly #requests = inject(Requests);
  readonly #server = inject(Server);
  readonly #store = inject(Store);
  readonly #strays = inject(StrayComponents);
  readonly #tools = inject(ToolsService);
  readonly #translate = inject(TranslateService);
  readonly #unclear = inject(UnclearUploads);
  readonly #update = inject(UpdateRun);

  /** Asks for a backup first; when that fails nothing is downloaded. */
  async downloaddatenbestand(): Promise<boolean> {
    const text = (key: string) => this.#translate.instant(key);
    const backup = await this.#overlays.choose(
      text('HOME.ACCOUNT.backuprequest'),
      text('GENERAL.ALERTS.confirm'),
      [text('GENERAL.BUTTONS.yes'), text('GENERAL.BUTTONS.no')],
    );
    if (backup === undefined) return false;
    return this.#process.run(async () => {
      if (backup === 0) await this.#backups.send();
      await this.run();
    });
  }

  /** The download alone, as after a sign-in. */
  herunterladenreal(): Promise<boolean> {
    return this.#process.run(() => this.run());
  }

  /**
   * The old account stays until the new one and the unsent work are stored, all at once. Fails with
   * a text for the user.
   */
  run(): Promise<void> {
    return this.#beacons.restWhile(() => this.#run());
  }

  async #run(): Promise<void> {
    this.#overlays.setwait();
    const { id } = await this.#connection.checkConn();
    // They name categories and a room that may be gone.
    for (const key of ['raumKat3', 'technikKat3']) await this.#store.set(key, '');
    await this.#store.set('lastraum', '0');
    // what the server doesn't take outlives the download here
    const results = new UploadResults();
    const problems = await this.#update.problems(results);
    const attention = this.#translate.instant('GENERAL.ALERTS.attention');
    if (problems) await this.#overlays.presentAlert(problems, attention);
    await this.#unclear.settlePlaces(results);

    // what an upload that still runs gave its ids meanwhile would be in neither account
    const renewed = this.#post.alone(() => this.#renew(Number(id)));
    await this.#process.step('GENERAL.ALERTS.downloaderror', renewed);
    await this.#follow(Number(id));
  }

  async #renew(userid: number): Promise<void> {
    await this.#pictures.getsetPfad();
    const reply = await this.#request();
    await this.#read(reply, (account) => this.#replace(account, userid));
  }

  async #request(): Promise<Blob> {
    this.#overlays.setwait(this.#translate.instant('GENERAL.ALERTS.doquery'));
    const body = {
      ids: await keptIds(this.#db),
      pi: this.#store.get('pi') ?? '',
      sprache: this.#language.selected(),
    };
    return this.#server.blob('loadDB', {}, { body, patience, tested: true });
  }

  async #read(reply: Blob, work: (account: Records) => Promise<void>): Promise<void> {
    this.#overlays.setwait();
    try {
      await this.#db.withRecords(reply, async (account) => {
        this.#check(account);
        await work(account);
      });
    } catch (error) {
      throw error instanceof SyntaxError ? this.#requests.failure('notJson') : error;
    }
  }

  /** No account is without categories: a reply that lacks them is about something else. */
  #check({ lists, rest }: Records): void {
    const message = typeof rest['message'] === 'string' ? rest['message'] : '';
    if (rest['verified'] === 'no') throw this.#connection.refusal(message);
    // a list without entries may be missing or null
    const spoilt = ACCOUNT_LISTS.map(([{ insert }]) => insert.list).filter(
      (list) => (rest[list] ?? null) !== null,
    );
    if (spoilt.length) {
      const names = spoilt.join(', ');
      throw new Error(this.#translate.instant('HOME.ACCOUNT.nolist', { names }));
    }
    if (!lists['kat']) throw this.#requests.failure('incomplete', message);
    if (!lists['kat'].count) throw new Error(this.#translate.instant('HOME.ACCOUNT.nocategory'));
  }

  async #replace(account: Records, userid: number): Promise<void> {
    const appv_version = await this.#configuration.getversion();
    const renew = async (tx: Tx) => {
      // Not before the account is here: an upload that was left running may have ended meanwhile.
      await tx.querybatch(markInstallationsAgain);
      const work = await keepWork(tx, this.#files);
      const marks = await marksAgain(tx);
      const places = await keptPlaces(tx);
      await this.#db.resetDB(true, tx);
      await this.#db.createDB(tx);
      await this.#insert(tx, account);
      for (const file of work) await restoreWork(this.#db, tx, file);
      await noteAccount(tx, places);
      await tx.querybatch([...marks, ...userRow(userid, appv_version)]);
      await raiseCounters(tx, this.#files);
    };
    await this.#db.transaction((tx) => this.#strays.watch(tx, () => renew(tx)));
    await this.#db.createIndexes();
  }

  async #insert(tx: Tx, account: Records): Promise<void> {
    const total = ACCOUNT_LISTS.length;
    for (const [i, [{ insert }, ...texts]] of ACCOUNT_LISTS.entries()) {
      await tx.insertRecords(account, insert);
      if (!texts.length) continue;
      const typ = texts.map((text) => this.#translate.instant(text)).join(' ');
      const progress = { advance: i + 1, typ, total };
      this.#overlays.setwait(this.#translate.instant('HOME.ACCOUNT.downloadprogress', progress));
    }
  }

  /** What the app holds in memory follows the new data. */
  async #follow(userid: number): Promise<void> {
    await this.#store.set('dbupdate', String(Date.now()));
    const server = this.#store.get('serverurl');
    await this.#protokoll.log(`Die Datenbestand von ${server} wurde aktualisiert`);
    this.#tools.userId.set(userid);
    // rights that the server has lifted would stay
    this.#configuration.clearRechte();
    await this.#configuration.loadAccount();
    await this.#modules.getModule();
    await this.#objects.getObjekteArray();
    this.#tools.update.set('');
  }
}

/** Only from here on the next start takes the user for signed in. */
function userRow(userid: number, appv_version: string): BatchElement[] {
  return [
    qb.updateTable('lokal_users').set({ userid, appv_version }),
    qb
      .updateTable('lokal_users')
      .from('vrk_user')
      .set((row) => ({
        module: row.ref('vrk_user.module'),
        isadmin: row.case().when('vrk_user.status', '=', 1).then(1).else(0).end(),
      }))
      .where('vrk_user.id', '=', userid),
  ];
}
