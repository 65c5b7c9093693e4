import { TestBed } from '@angular/core/testing';

import type { TrialServer } from '../../../../server/server';
import { signedIn } from '../../../testing/server';
import { equipmentOnServer } from '../../services/equipment/equipment';
import { Server } from '../../services/server/call';
import { NO_OBJECT } from '../../services/transfer/download/stock-rows';
import { equipmentDownload } from './eq-download';

let server: TrialServer;
beforeEach(async () => (server = await signedIn()));
afterEach(() => server.close());

const named = (name: string) =>
  server.rows('vrk_equipment').find(({ bezeichnung }) => bezeichnung === name)!;

it.each([
  ['all', 0, ['Beamer', 'Leihlaptop ohne Objekt', 'Monitor']],
  ['what belongs to no object', NO_OBJECT, ['Leihlaptop ohne Objekt']],
  ['one object', 1, ['Beamer']],
])('searches the server for %s', async (_, objekt_id, expected) => {
  const { find } = TestBed.runInInjectionContext(() => equipmentDownload(() => undefined));
  const titles = (await find({ objekt_id, gebaeude_id: 0, text: '' })).map(({ title }) => title);
  const looked = ['Beamer', 'Leihlaptop ohne Objekt', 'Monitor'];
  expect(looked.filter((name) => titles.includes(name))).toEqual(expected);
});

it('finds an item by its own code alone', async () => {
  const find = (barcode: string, wanted?: { id?: number; rfid?: string }) =>
    equipmentOnServer(TestBed.inject(Server), barcode, wanted);
  const [beamer, other] = [named('Beamer'), named("Laptop 'B' mit gleichem Etikett")];
  expect(await find(beamer.barcode!)).toMatchObject({
    id: beamer.id,
    online_id: beamer.id,
    raum_id: beamer.raum_id,
    bilder: 0,
  });
  // the server would show its twin
  expect(await find(other.barcode!, { id: other.id })).toBeUndefined();
  expect(await find(other.barcode!, { rfid: other.rfid! })).toBeUndefined();
  expect(await find('gibt es nicht')).toBeUndefined();
  expect(await find('')).toBeUndefined();
});
