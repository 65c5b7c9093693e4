import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../../../server/server';
import { signedIn } from '../../../testing/server';
import { DbService } from '../../services/db/db.service';
import { getlocalDate, later } from '../../services/formats/dates';
import { readingsIn } from '../../services/meters/readings';
import { meterOnServer } from '../../services/meters/server-meters.service';
import { DoneMessage } from '../../services/screen/done-message.service';
import { OverlaysService } from '../../services/screen/overlays.service';
import { Server } from '../../services/server/call';
import { MeterReadingComponent } from './meter-reading.component';

let server: TrialServer;

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
});
afterEach(() => server.close());

const readingsOf = (id: number) =>
  readingsIn(server.rows('vrk_energie').find((meter) => meter.id === id)!.verbrauch)!;
/** One that has been read. */
const someMeter = () =>
  server.rows('vrk_energie').find(({ verbrauch }) => verbrauch!.length > 2)!.id;

async function open(id: number) {
  const meter = await meterOnServer(TestBed.inject(Server), null, id);
  const fixture = TestBed.createComponent(MeterReadingComponent);
  fixture.componentRef.setInput('opened', { meter, sent: true });
  fixture.autoDetectChanges();
  return fixture;
}

it.each([
  ['has it', 'noReply', 0, '20000'],
  ['has what was used', 'noReply', 1, '50'],
  ['never got it', 'cutRequest', 0, '20000'],
] as const)(
  'a reading on its way when the app was ended goes up once: the server %s',
  async (_, kind, readmodus, value) => {
    const sql = (text: string) => TestBed.inject(DbService).query({ sql: text, parameters: [] });
    const told = vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert').mockResolvedValue();
    const id = someMeter();
    const readings = () => readingsOf(id).length;
    const before = readings();

    const ended = await open(id);
    ended.componentInstance['readmodus'].set(readmodus);
    ended.componentInstance['type'](value);
    server.fail('uploadVerbrauchEnergie', { kind });
    void ended.componentInstance['addablesung']();
    const posted = () => server.calls.some(({ call }) => call === 'uploadVerbrauchEnergie');
    await vi.waitUntil(posted, { timeout: 5000 });
    // by another run
    await sql('UPDATE lokal_unfinished SET hidden_at = 1');
    ended.destroy();

    const { componentInstance: card } = await open(id);
    const arrived = readings() > before;
    const says = arrived ? /schon gespeichert/ : /noch nicht gespeichert/;
    await vi.waitFor(() => expect(TestBed.inject(DoneMessage).text()).toMatch(says));
    expect(card['ablesungtext']()).toBe(arrived ? '' : value);
    told.mockClear();
    if (!arrived) await card['addablesung']();
    expect([readings(), card.unsaved(), told.mock.calls]).toEqual([before + 1, false, []]);
    await vi.waitFor(async () => {
      expect((await sql('SELECT * FROM lokal_unfinished')).rows).toEqual([]);
    });
  },
);

it('asks before a reading for a day to come, once nothing else speaks against it', async () => {
  const overlays = TestBed.inject(OverlaysService);
  const told = vi.spyOn(overlays, 'presentAlert').mockResolvedValue();
  const asked = vi.spyOn(overlays, 'confirm').mockResolvedValue(false);
  const id = someMeter();
  const before = readingsOf(id).length;
  const { componentInstance: card } = await open(id);
  card['ablesungdatum'].set(later(getlocalDate(), 1, 'd'));
  card['type']('1');
  await card['addablesung']();
  expect([told.mock.calls.length, asked.mock.calls.length]).toEqual([1, 0]);

  card['type']('20000');
  await card['addablesung']();
  expect([asked.mock.calls.length, readingsOf(id).length, card.unsaved()]).toEqual([
    1,
    before,
    true,
  ]);
  asked.mockResolvedValue(true);
  await card['addablesung']();
  expect([readingsOf(id).length, card.unsaved()]).toEqual([before + 1, false]);
});
