import { TestBed } from '@angular/core/testing';

import type { TrialServer } from '../../../../server/server';
import { A, B, C } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { signedIn } from '../../../testing/server';
import { DbService } from '../db/db.service';
import { UnclearAnswers } from './unclear-answers.service';
import { ModuleUpload } from './module-upload.service';
import { SentByCode } from './sent-by-code.service';

let server: TrialServer;
beforeEach(async () => (server = await signedIn()));
afterEach(() => server.close());

it('sends an item once, though the answer to the first upload was lost', async () => {
  const db = TestBed.inject(DbService);
  const upload = TestBed.inject(ModuleUpload);
  const onServer = () =>
    server.rows('vrk_equipment').filter(({ barcode }) => barcode?.startsWith('NEU'));
  await insert(
    db,
    'vrk_equipment',
    { id: A, bezeichnung: 'Hammer', barcode: 'NEU-1', anzahl: 2 },
    { id: B, bezeichnung: 'Säge', barcode: 'NEU-2' },
    { id: C, bezeichnung: 'Feile' },
  );
  server.fail('uploadEq', { kind: 'cutReply' });
  await expect(upload.eqhochladen([A, B, C])).rejects.toThrow();
  expect(onServer()).toHaveLength(2);
  // another one by now, as far as anybody can tell
  await db.query({
    sql: `UPDATE vrk_equipment SET bezeichnung = 'Axt' WHERE id = ${B}`,
    parameters: [],
  });

  await TestBed.inject(SentByCode).find('equipment', [A, B, C]);
  expect([...(await TestBed.inject(UnclearAnswers).ids('equipment'))]).toEqual([B, C]);
  await upload.eqhochladen([A]);
  expect(onServer().map(({ bezeichnung }) => bezeichnung)).toEqual(['Hammer', 'Säge']);
});
