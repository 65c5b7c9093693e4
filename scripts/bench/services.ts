import type { Injector } from '@angular/core';
import { provideZonelessChangeDetection } from '@angular/core';
import { createApplication } from '@angular/platform-browser';
import { provideTranslateService } from '@ngx-translate/core';
import { md5 } from 'js-md5';

import { openThrough } from '../../src/app/platform/sqlite/browser';
import type { Opener } from '../../src/app/platform/sqlite/connection';
import { caller } from '../../src/app/platform/sqlite/serve';
import { Store } from '../../src/app/platform/store';
import { DATABASE, DbService } from '../../src/app/services/db/db.service';
import { OverlaysService } from '../../src/app/services/screen/overlays.service';
import { ServerConnection } from '../../src/app/services/server/connection';
import type { OperationsAndSqlite } from './sqlite-alone';

const worker = new Worker(new URL('./sqlite-alone', import.meta.url), { type: 'module' });

/** To SQLite alone, in the worker that the app's services use too. */
export const call = caller<OperationsAndSqlite>(worker, () => undefined);

export const openDatabase: Opener = () => openThrough(call);

interface StandIns {
  /** Hears what the waiting says. */
  readonly setwait?: (text?: string) => void;
  readonly open?: Opener;
}

/** The app's services without its pages, on a database that has its tables. */
export async function startServices({
  setwait = () => undefined,
  open = openDatabase,
}: StandIns = {}): Promise<Injector> {
  const { injector } = await createApplication({
    providers: [
      provideZonelessChangeDetection(),
      provideTranslateService(),
      { provide: DATABASE, useValue: open },
      { provide: OverlaysService, useValue: { setwait } },
    ],
  });
  await injector.get(DbService).createMissing();
  return injector;
}

/** Signs the ordinary user in, and yields the login token. */
export async function signInAt(url: string, injector: Injector): Promise<string> {
  const connection = injector.get(ServerConnection);
  const { token } = await connection.signIn(url, 'krause', md5('werkstatt'));
  const store = injector.get(Store);
  await store.set('serverurl', url);
  await store.set('token', token);
  return token;
}
