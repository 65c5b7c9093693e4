import { TestBed } from '@angular/core/testing';

import type { TrialServer } from '../../../../server/server';
import { A, B } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { signedIn } from '../../../testing/server';
import { DbService } from '../../services/db/db.service';
import { OverlaysService } from '../../services/tools/overlays.service';
import { MstUpload } from './mst-upload.service';

let server: TrialServer;
beforeEach(async () => (server = await signedIn()));
afterEach(() => server.close());

it('sends a meter and each reading once, though the answer to the first upload was lost', async () => {
  const db = TestBed.inject(DbService);
  const upload = TestBed.inject(MstUpload);
  const overlays = TestBed.inject(OverlaysService);
  const asked = vi.spyOn(overlays, 'confirm').mockResolvedValue(true);
  vi.spyOn(overlays, 'presentAlert').mockResolvedValue();
  const reading = (id: number, ev_zaehlerstand: number) => ({
    id,
    ev_datum: `2027-01-0${id}T08:00:00.000Z`,
    ev_zaehlerstand,
    online_id: 0,
  });
  const [other] = server.rows('vrk_energie');
  const created = { e_datumerstellt: '2027-01-01 08:00:00', e_usererstellt: 4 };
  const verbrauch = JSON.stringify([reading(1, 100)]);
  await insert(
    db,
    'vrk_energie',
    { id: A, ...created, barcode: 'NEU-1', e_bezeichnung: 'Gas', verbrauch },
    { id: B, ...created, barcode: other.barcode, e_bezeichnung: 'Etikett von einem anderen' },
  );
  server.fail('uploadEnergie', { kind: 'cutReply' });
  await upload.upload('energie', [A, B]);
  await db.query({
    sql: `UPDATE vrk_energie SET e_bezeichnung = 'Gas, Keller', verbrauch = ? WHERE id = ${A}`,
    parameters: [JSON.stringify([reading(1, 100), reading(2, 120)])],
  });

  await upload.upload('energie', [A, B]);
  const sent = server.rows('vrk_energie').filter(({ barcode }) => barcode === 'NEU-1');
  expect(sent.map(({ e_bezeichnung }) => e_bezeichnung)).toEqual(['Gas, Keller']);
  expect(JSON.parse(sent[0].verbrauch!)).toMatchObject([
    { ev_zaehlerstand: 100 },
    { ev_zaehlerstand: 120 },
  ]);
  expect(server.rows('vrk_energie')[0]).toEqual(other);
  expect(asked.mock.lastCall![0]).toContain('Etikett von einem anderen');
  expect(asked.mock.lastCall![0]).not.toContain('Gas');
});
