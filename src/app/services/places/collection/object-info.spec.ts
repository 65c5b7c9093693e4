import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../../../../server/server';
import { insert } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { DbService } from '../../db/db.service';
import type { TableName } from '../../db/schema';
import { qb } from '../../db/statements';
import { OverlaysService } from '../../screen/overlays.service';
import { Requests } from '../../server/request';
import { ObjectInfo } from './object-info';

let server: TrialServer;
let db: DbService;
let info: ObjectInfo;
let objekt_id: number;
beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  info = TestBed.inject(ObjectInfo);
  objekt_id = server.rows('vrk_objekte')[0].id;
  // a room that the server no longer has, and a new one with a value whose id the server uses too
  const value = server.rows('vrk_spezifikation_value_raum')[0];
  await insert(
    db,
    'vrk_raumbuch',
    { id: 900_000, online_id: 900_000, objekt_id },
    { id: 1_000_000, online_id: 0, objekt_id },
  );
  const entered = { id: value.id, target_id: 1_000_000, spez_id: 1, value: 'eingegeben' };
  // the room that came with the old one isn't here yet
  const stray = { ...value, id: undefined, value: 'alt' };
  await insert(db, 'vrk_spezifikation_value_raum', entered, stray);
});
afterEach(() => server.close());

const count = async (table: TableName) =>
  (await db.query(qb.selectFrom(table).select(({ fn }) => fn.countAll<number>().as('n')))).rows[0]
    .n;

it('replaces what the server knows and keeps what it does not', async () => {
  await info.objekinfotherunterladen([objekt_id]);
  // once more, now over its own rows
  await info.objekinfotherunterladen([objekt_id]);

  const plant = server.rows('vrk_anlagen').filter((anlage) => anlage.objekt_id === objekt_id);
  const { rows } = await db.query(qb.selectFrom('vrk_anlagen').selectAll().orderBy('id'));
  expect(rows.map(({ id, online_id, name }) => [id, online_id, name])).toEqual(
    plant.map(({ id, name }) => [id, id, name]),
  );
  const rooms = server.rows('vrk_raumbuch').filter((raum) => raum.objekt_id === objekt_id);
  const ids = new Set(rooms.map(({ id }) => id));
  expect(await count('vrk_raumbuch')).toBe(rooms.length + 1);
  const values = server.rows('vrk_spezifikation_value_raum');
  expect(await count('vrk_spezifikation_value_raum')).toBe(
    values.filter(({ target_id }) => ids.has(target_id)).length + 1,
  );
});

it('reads numbers as people write them', async () => {
  const numbers = { flaeche: '1.234,50', umfang: '12,5', tech_id: '311', ks: '' };
  answerWith({ raum: [{ id: 5, objekt_id, geschoss: 1, bezeichnung: 'Aula', ...numbers }] });
  await info.objekinfotherunterladen([objekt_id]);
  const rooms = qb.selectFrom('vrk_raumbuch').selectAll().where('id', '=', 5);
  const read = { flaeche: 1234.5, umfang: 12.5, tech_id: 311, ks: 0 };
  expect((await db.query(rooms)).rows).toMatchObject([read]);
});

/** The server's answers hold this in place of their own. */
function answerWith(change: object): void {
  const requests = TestBed.inject(Requests);
  const ask = requests.json.bind(requests);
  vi.spyOn(requests, 'json').mockImplementation(async (...call) => ({
    ...(await ask<object>(...call)),
    ...change,
  }));
}

it('takes null for an empty list', async () => {
  answerWith({ raum: null, spezr: null });
  await info.objekinfotherunterladen([objekt_id]);
  expect([await count('vrk_raumbuch'), await count('vrk_spezifikation_value_raum')]).toEqual([
    1, 1,
  ]);
});

it.each([
  [{ geb: 'Fehler' }, 'nicht lesbar'],
  [{ speza: {} }, 'nicht lesbar'],
  [{ anlagen: null }, 'bleibt alles, wie es war'],
])('changes nothing after an answer with %o', async (change, text) => {
  answerWith(change);
  const ask = vi.spyOn(TestBed.inject(OverlaysService), 'confirm').mockResolvedValue(false);
  await expect(info.objekinfotherunterladen([objekt_id])).rejects.toThrow(text);
  expect(ask).toHaveBeenCalledTimes('anlagen' in change ? 1 : 0);
  expect([await count('vrk_raumbuch'), await count('vrk_anlagen')]).toEqual([2, 0]);
});

it.each([
  ['objekinfoherunterladen', 'emptyReply', 'nicht lesbar'],
  ['objekinfoherunterladen', 'unknownToken', 'Anmeldung'],
  ['getSpezDA', 'emptyReply', 'Fehler beim Herunterladen der Spezifikationen'],
  ['getSpezDA', 'cutReply', 'Fehler beim Herunterladen der Spezifikationen'],
] as const)('changes nothing after %s with %s', async (call, kind, text) => {
  server.fail(call, { kind });
  await expect(info.objekinfotherunterladen([objekt_id])).rejects.toThrow(text);
  expect([await count('vrk_raumbuch'), await count('vrk_anlagen')]).toEqual([2, 0]);
});
