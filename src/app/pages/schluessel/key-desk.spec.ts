import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../../../server/server';
import { signedIn } from '../../../testing/server';
import { OverlaysService } from '../../services/screen/overlays.service';
import { KeyCalls } from './key-calls.service';
import { KeyDesk } from './key-desk.service';
import { KeyFormComponent } from './key-form.component';
import { newIssue } from './key-move';
import { AUSGABE } from './keys';

const start = { istausgabe: AUSGABE, user: 1, datetime: '2026-03-01T10:00:00.000Z' };

let server: TrialServer;
beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
});
afterEach(() => server.close());

async function keyOf(filter_name: string) {
  const [key] = await TestBed.inject(KeyCalls).getSchluessel({
    istausgabe: AUSGABE,
    filter_objekt_id: 1,
    filter_schliessung_id: 0,
    filter_name,
    istschluessel: 1,
  });
  const holder = { id: 'x_2', name: 'Morgenstern, Ida' };
  return { key, move: { ...newIssue(key, start), holder } };
}

it('two quick taps give a key out once', async () => {
  const opened = { ...(await keyOf('Haupteingang')), quellen: [] };
  const lists = await TestBed.inject(KeyCalls).getScObjekte();
  const fixture = TestBed.createComponent(KeyFormComponent);
  fixture.componentRef.setInput('opened', opened);
  fixture.componentRef.setInput('lists', lists);
  await fixture.whenStable();
  const form = fixture.componentInstance;
  await Promise.all([form['save'](), form['save']()]);
  expect(server.keyMoves()).toHaveLength(1);
});

it('asks after a restart before it issues a key once more whose answer never came', async () => {
  const overlays = TestBed.inject(OverlaysService);
  vi.spyOn(overlays, 'presentAlert').mockResolvedValue();
  const asked = vi.spyOn(overlays, 'confirm').mockResolvedValue(false);
  const { key, move } = await keyOf('Haupteingang');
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
