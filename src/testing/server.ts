import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { md5 } from 'js-md5';

import { startServer, type TrialServer } from '../../server/server';
import { Store } from '../app/platform/store';
import { ServerConnection } from '../app/services/server/connection';
import de from '../assets/i18n/de.json';
import { provideDatabase } from './database';
import { provideFiles } from './files';

/**
 * The trial server with its ordinary user signed in on a fresh German device:
 *
 *     let server: TrialServer;
 *     beforeEach(async () => (server = await signedIn()));
 *     afterEach(() => server.close());
 */
export async function signedIn(): Promise<TrialServer> {
  TestBed.configureTestingModule({
    providers: [provideDatabase(), provideFiles(), provideTranslateService({ lang: 'de' })],
  });
  TestBed.inject(TranslateService).setTranslation('de', de);
  const server = await startServer();
  const connection = TestBed.inject(ServerConnection);
  const { token, id } = await connection.signIn(server.url, 'krause', md5('werkstatt'));
  const store = TestBed.inject(Store);
  await store.set('serverurl', server.url);
  await store.set('token', token);
  await store.set('usr', 'krause');
  await store.set('userid', String(id));
  return server;
}
