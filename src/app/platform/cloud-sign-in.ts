import { Injectable } from '@angular/core';
import { Capacitor } from '@capacitor/core';
import type { Auth, User } from 'firebase/auth';
import { ReplaySubject } from 'rxjs';
import { environment } from '../../environments/environment';

export interface CloudUser {
  /** The present ID token; asks the cloud for a new one when it has run out. */
  getIdToken(): Promise<string>;
}

/** An ID token lives for an hour. It is renewed when less than this is left of it. */
const RENEW_MS = 5 * 60_000;

/**
 * The sign-in of the cloud project. Without a project in the settings, and on iOS, it does nothing
 * and knows no user.
 */
@Injectable({ providedIn: 'root' })
export class CloudSignIn {
  /** The signed-in user or null: now, and whenever the user or the ID token changes. */
  readonly user = new ReplaySubject<CloudUser | null>(1);

  readonly #auth = this.#start();

  constructor() {
    this.#auth.catch(() => undefined);
  }

  async signIn(email: string, password: string): Promise<void> {
    const auth = await this.#auth;
    if (!auth) return;
    const { signInWithEmailAndPassword } = await import('firebase/auth');
    await signInWithEmailAndPassword(auth, email, password);
  }

  async signOut(): Promise<void> {
    await (await this.#auth)?.signOut();
  }

  async #start(): Promise<Auth | undefined> {
    if (environment.firebaseConfig.apiKey === '' || Capacitor.getPlatform() === 'ios')
      return undefined;
    const [{ initializeApp }, firebase] = await Promise.all([
      import('firebase/app'),
      import('firebase/auth'),
    ]);
    // without the pop-up sign-ins of `getAuth`, which load scripts from elsewhere
    const auth = firebase.initializeAuth(initializeApp(environment.firebaseConfig), {
      persistence: [firebase.indexedDBLocalPersistence, firebase.browserLocalPersistence],
    });
    auth.languageCode = 'de';
    auth.onIdTokenChanged((user) => this.user.next(user));
    setInterval(() => renew(auth.currentUser).catch(() => undefined), RENEW_MS / 5);
    return auth;
  }
}

/** Without a connection the next round tries again. */
async function renew(user: User | null): Promise<void> {
  if (!user) return;
  const { expirationTime } = await user.getIdTokenResult();
  if (Date.parse(expirationTime) - Date.now() < RENEW_MS) await user.getIdToken(true);
}
