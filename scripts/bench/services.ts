import type { Injector } from '@angular/core';
import { provideZonelessChangeDetection } from '@angular/core';
import { createApplication } from '@angular/platform-browser';
import { provideTranslateService } from '@ngx-translate/core';

import { openThrough } from '../../src/app/platform/sqlite/browser';
import { caller } from '../../src/app/platform/sqlite/serve';
import { DATABASE } from '../../src/app/services/db/db.service';
import { OverlaysService } from '../../src/app/services/tools/overlays.service';
import type { OperationsAndSqlite } from './sqlite-alone';

const worker = new Worker(new URL('./sqlite-alone', import.meta.url), { type: 'module' });

/** To SQLite alone, in the worker that the app's services use too. */
export const call = caller<OperationsAndSqlite>(worker, () => undefined);

/** The app's services without its pages; what their waiting says goes to `setwait`. */
export async function startServices(setwait: (text?: string) => void): Promise<Injector> {
  const { injector } = await createApplication({
    providers: [
      provideZonelessChangeDetection(),
      provideTranslateService(),
      { provide: DATABASE, useValue: () => openThrough(call) },
      { provide: OverlaysService, useValue: { setwait } },
    ],
  });
  return injector;
}
