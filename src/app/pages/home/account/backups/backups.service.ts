import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { Files } from '../../../../platform/files';
import { DbService } from '../../../../services/db/db.service';
import { dump, type DumpedRows, getTabellen } from '../../../../services/db/dump';
import { isTold } from '../../../../services/elements/spez';
import { Protokoll } from '../../../../services/protokoll';
import { OverlaysService } from '../../../../services/screen/overlays.service';
import { FileUploader } from '../../../../services/server/uploader';
import { UserService } from '../../../../services/server/user';
import { removeAccountFiles } from '../download/kept-work';
import { AccountProcess } from '../process/account-process.service';

/** Which rows go, where not all do: fields that nobody has filled in aren't worth their place. */
const SENT: Readonly<Record<string, string>> = {
  vrk_spezifikation_value_anlagen: isTold('anlagen'),
  vrk_spezifikation_value_bauteile: isTold('teile'),
  vrk_spezifikation_value_raum: isTold('raeume'),
  // the log tells of others too, who may work for another server
  vrk_protokoll: 'user = (SELECT username FROM lokal_users)',
};

/** The whole database of the device as a file on the server. */
@Injectable({ providedIn: 'root' })
export class Backups {
  readonly #db = inject(DbService);
  readonly #files = inject(Files);
  readonly #overlays = inject(OverlaysService);
  readonly #process = inject(AccountProcess);
  readonly #protokoll = inject(Protokoll);
  readonly #translate = inject(TranslateService);
  readonly #uploader = inject(FileUploader);
  readonly #users = inject(UserService);

  backupsenden(): Promise<boolean> {
    return this.#process.run(() => this.send());
  }

  /** Fails with a text for the user. */
  async send(): Promise<void> {
    const { username } = await this.#users.returnUser();
    this.#tell('HOME.ACCOUNT.backupgeneration');
    // The latest one stays on the device; together they would fill it up.
    await removeAccountFiles(this.#files, /^(bkp|bilder)_/);
    const tables = [...(await getTabellen(this.#db)).keys()];
    const all = tables.map((table) => ({ table, where: SENT[table] }));
    await this.#process.step('HOME.ACCOUNT.backupnotuploaded', this.#send(`bkp_${username}`, all));
    await this.#process.step(
      'HOME.ACCOUNT.message5',
      this.#send(`bilder_${username}`, [{ table: 'bilder_protokoll' }]),
    );
    await this.#protokoll.log('Ein Backup wurde hochgeladen');
    this.#tell('HOME.ACCOUNT.uploadedbackup');
  }

  async #send(name: string, parts: DumpedRows[]): Promise<void> {
    const file = `${name}_${Date.now()}.json`;
    await this.#files.write(file, await dump(this.#db, parts));
    this.#tell('HOME.ACCOUNT.uploadbackup');
    await this.#uploader.uploaddirect(file);
  }

  #tell(key: string): void {
    this.#overlays.setwait(this.#translate.instant(key));
  }
}
