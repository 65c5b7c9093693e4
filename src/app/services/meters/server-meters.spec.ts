import { TestBed } from '@angular/core/testing';

import type { TrialServer } from '../../../../server/server';
import { signedIn } from '../../../testing/server';
import { Server } from '../server/call';
import { newReading, type Reading } from './readings';
import { meterOnServer, ServerMeters } from './server-meters.service';

let server: TrialServer;
let meters: ServerMeters;
beforeEach(async () => {
  server = await signedIn();
  meters = TestBed.inject(ServerMeters);
});
afterEach(() => server.close());

it('finds the wanted meter, though its code is shared or missing', async () => {
  const named = (name: string) =>
    server.rows('vrk_energie').find(({ e_bezeichnung }) => e_bezeichnung === name)!;
  const [first, second] = [
    named('Zähler A mit gleichem Etikett'),
    named("Zähler 'B' mit gleichem Etikett"),
  ];
  const find = (barcode: string | null, id?: number) =>
    meterOnServer(TestBed.inject(Server), barcode, id);
  const found = async ({ barcode, id }: typeof first) => (await find(barcode, id))?.id;
  expect([await found(first), await found(second)]).toEqual([first.id, second.id]);
  const [unlabelled, held] = [named('Gartenwasser ohne Etikett'), named('Zisterne, bei Kollegen')];
  expect([await found(unlabelled), await found(held)]).toEqual([unlabelled.id, held.id]);
  expect(await find('no code')).toBeUndefined();
});

it('takes a reading for posted when the reply has its id', async () => {
  const [{ id }] = server.rows('vrk_energie');
  const entry = {
    readmodus: 0,
    ablesungtext: '7',
    ablesungdatum: '2027-01-05T08:00:00.000Z',
    bemerkung: '',
  };
  const reading = newReading([], entry as never, '') as Reading;
  expect(await meters.post(id, reading)).toMatchObject({
    id: 1,
    ev_datum: '2027-01-05',
    online_id: expect.stringMatching(/^\d+$/),
  });
  server.fail('uploadVerbrauchEnergie', { kind: 'emptyReply' });
  await expect(meters.post(id, reading)).rejects.toThrow();
});
