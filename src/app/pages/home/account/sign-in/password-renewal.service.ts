import { inject, Injectable } from '@angular/core';
import { AlertController, type AlertOptions } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { md5 } from 'js-md5';

import { OverlaysService } from '../../../../services/screen/overlays.service';
import { ServerConnection } from '../../../../services/server/connection';
import { isRefused } from '../../../../services/server/request';
import type { Account } from '../../../../services/server/user';
import { AccountProcess } from '../process/account-process.service';

/** Gets the signed-in user a new login token; what is on the device stays as it is. */
@Injectable({ providedIn: 'root' })
export class PasswordRenewal {
  readonly #alerts = inject(AlertController);
  readonly #connection = inject(ServerConnection);
  readonly #overlays = inject(OverlaysService);
  readonly #process = inject(AccountProcess);
  readonly #translate = inject(TranslateService);

  /**
   * Asks until the server accepts a password. Whoever doesn't know it, or has no connection, can leave:
   * all but the transfers works without.
   */
  async presentPrompt(account: Account): Promise<void> {
    const text = (key: string) => this.#translate.instant(key);
    const cancel = { text: text('GENERAL.BUTTONS.cancel'), role: 'cancel' };
    let subHeader: string | undefined;
    for (;;) {
      const password = await this.#ask({
        header: text('GENERAL.ALERTS.info'),
        subHeader,
        message: text('HOME.ACCOUNT.enterpassword'),
        inputs: [{ placeholder: text('HOME.ACCOUNT.password') }],
        buttons: [cancel, text('GENERAL.BUTTONS.save')],
      });
      if (password === undefined) return;
      if (!password) continue;
      if ((await this.#renew(account, password)) !== 'refused') return;
      subHeader = text('HOME.ACCOUNT.alert2');
    }
  }

  async changePassPrompt(account: Account): Promise<void> {
    const password = await this.#ask({
      header: this.#translate.instant('HOME.ACCOUNT.changepassword'),
      message: this.#translate.instant('HOME.ACCOUNT.message3'),
      inputs: [{ placeholder: this.#translate.instant('HOME.ACCOUNT.password') }],
      buttons: [
        { text: this.#translate.instant('GENERAL.BUTTONS.cancel'), role: 'cancel' },
        this.#translate.instant('GENERAL.BUTTONS.update'),
      ],
    });
    if (password === undefined) return;
    if (!password) return this.#tell('HOME.ACCOUNT.alert3', 'GENERAL.ALERTS.error');
    const result = await this.#renew(account, password);
    if (result === 'accepted') await this.#tell('HOME.ACCOUNT.alert1', 'GENERAL.ALERTS.info');
    if (result === 'refused') await this.#tell('HOME.ACCOUNT.alert2', 'GENERAL.ALERTS.error');
  }

  /** `failed`: nobody answered, which the user was told. */
  async #renew({ url, user }: Account, password: string) {
    let accepted = true;
    const answered = await this.#process.run(async () => {
      try {
        await this.#connection.getToken(url, user, md5(password));
      } catch (error) {
        if (!isRefused(error)) throw error;
        accepted = false;
      }
    });
    if (!answered) return 'failed';
    return accepted ? 'accepted' : 'refused';
  }

  /** Nothing when the user cancelled. */
  async #ask(question: AlertOptions): Promise<string | undefined> {
    const [input] = question.inputs ?? [];
    const alert = await this.#alerts.create({
      ...question,
      backdropDismiss: false,
      inputs: [{ ...input, name: 'password', type: 'password' }],
    });
    await alert.present();
    const { data, role } = await alert.onDidDismiss<{ values: { password: string } }>();
    return role === 'cancel' ? undefined : data?.values.password;
  }

  #tell(message: string, header: string): Promise<void> {
    return this.#overlays.presentAlert(
      this.#translate.instant(message),
      this.#translate.instant(header),
    );
  }
}
