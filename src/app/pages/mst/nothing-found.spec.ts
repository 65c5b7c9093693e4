import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import { signedIn } from '../../../testing/server';
import { Requests } from '../../services/server/request';
import type { DownloadKind } from '../../services/transfer/download/download-search';
import { mglDownload } from './mgl/mgl-download';
import { mnDownload } from './mn/mn-download';
import { stoDownload } from './sto/sto-download';
import { ticketDownload } from './ticket/ticket-download';

it('a search whose answer has no list finds nothing, and no fault', async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  const server = await signedIn();
  const requests = TestBed.inject(Requests);
  const ask = requests.json.bind(requests);
  vi.spyOn(requests, 'json').mockImplementation(async (...call) => ({
    ...(await ask<object>(...call)),
    ...{ sto: undefined, mgl: undefined, ticket: undefined, mn: null },
  }));
  for (const kind of [stoDownload, mglDownload, ticketDownload, mnDownload]) {
    const { find, filter } = TestBed.runInInjectionContext<DownloadKind>(kind as never);
    expect(await find(filter())).toEqual([]);
  }
  await server.close();
});
