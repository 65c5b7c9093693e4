import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../../../server/server';
import { signedIn } from '../../../testing/server';
import { OverlaysService } from '../../services/screen/overlays.service';
import { KeyCalls } from './key-calls.service';
import { KeyDesk } from './key-desk.service';
import { newIssue } from './key-move';
import { AUSGABE } from './keys';

const start = { istausgabe: AUSGABE, user: 1, datetime: '2026-03-01T10:00:00.000Z' };

let server: TrialServer;
beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
});
afterEach(() => server.close());

it('asks after a restart before it issues a key once more whose answer never came', async () => {
  const overlays = TestBed.inject(OverlaysService);
  vi.spyOn(overlays, 'presentAlert').mockResolvedValue();
  const asked = vi.spyOn(overlays, 'confirm').mockResolvedValue(false);
  const [key] = await TestBed.inject(KeyCalls).getSchluessel({
    istausgabe: AUSGABE,
    filter_objekt_id: 1,
    filter_schliessung_id: 0,
    filter_name: 'Haupteingang',
    istschluessel: 1,
  });
  const holder = { id: 'x_2', name: 'Morgenstern, Ida' };
  const move = { ...newIssue(key, start), holder };
  /** The app after a start. */
  const issue = () => TestBed.runInInjectionContext(() => new KeyDesk()).save(key, move);

  server.fail('saveAusgabe', { kind: 'noReply' });
  void issue();
  await expect.poll(() => server.keyMoves().length).toBe(1);
  expect(await issue()).toBe('failed');
  expect(asked.mock.calls).toEqual([
    [expect.stringContaining('Morgenstern, Ida (1)'), undefined, expect.anything()],
  ]);

  asked.mockResolvedValue(true);
  expect(await issue()).toBe('saved');
  expect(await issue()).toBe('saved');
  expect(asked).toHaveBeenCalledTimes(2);
});
