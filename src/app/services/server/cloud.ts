import { inject, Injectable } from '@angular/core';
import { md5 } from 'js-md5';
import { EMPTY, switchMap } from 'rxjs';

import { environment } from '../../../environments/environment';
import { CloudSignIn, type CloudUser } from '../../platform/cloud-sign-in';
import { Store } from '../../platform/store';
import { log } from '../log';
import type { SignInReply } from './connection';

/** The second account of each user, whose ID token goes with every request as `token2`. */
@Injectable({ providedIn: 'root' })
export class CloudAccount {
  readonly #cloud = inject(CloudSignIn);
  readonly #store = inject(Store);

  /** From now on requests carry the ID token that the cloud gave last. */
  chargeToken(): void {
    this.#cloud.user
      .pipe(switchMap((user) => (user ? this.#token(user) : EMPTY)))
      .subscribe((token) => token && void this.#store.set('token2', token));
  }

  /** Ends well in any case: the app works without the cloud. */
  async getfirebase({ id, sco }: Pick<SignInReply, 'id' | 'sco'>): Promise<void> {
    try {
      const { cloudIdentitySuffix, cloudSalt } = environment;
      await this.#cloud.signIn(`${id}@${sco}${cloudIdentitySuffix}`, md5(cloudSalt + sco));
    } catch (error) {
      log('getAuthUser Fehler: ', error);
    }
  }

  /** Ends well in any case: the ID token goes, even when the cloud refuses. */
  async signOut(): Promise<void> {
    try {
      if (this.#store.get('token2')) await this.#cloud.signOut();
    } catch (error) {
      log('sharedService.auth.signOut Fehler: ', error);
    }
    await this.#store.set('token2', '');
  }

  async #token(user: CloudUser): Promise<string> {
    try {
      return await user.getIdToken();
    } catch (error) {
      log('getIdToken Fehler: ', error);
      return '';
    }
  }
}
