import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import { colleague } from '../../../../../../e2e/colleague';
import type { TrialServer } from '../../../../../../server/server';
import { answering } from '../../../../../testing/answers';
import { A } from '../../../../../testing/places';
import { insert } from '../../../../../testing/rows';
import { signedIn } from '../../../../../testing/server';
import { DbService } from '../../../../services/db/db.service';
import { CheckOut } from '../../../../services/places/collection/check-out.service';
import { UpdateRun } from '../../../../services/places/sync/update-run.service';
import { Server } from '../../../../services/server/call';
import { UploadResults } from '../../../../services/transfer/upload/upload-results';
import { AccountDownload } from './account-download.service';

let server: TrialServer;
let db: DbService;
let asked: string[];
/** Somebody else's device. */
let call: Awaited<ReturnType<typeof colleague>>;
/** A room without any field values, in an object that is out for data collection. */
let room: { id: number; objekt_id: number };
/** A text field of rooms. */
const HINT = 16;

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  asked = answering(() => 'hier lassen');
  room = server.rows('vrk_raumbuch').find(({ geschoss }) => geschoss)!;
  call = await colleague(server);
  await call('daUpload', { raume: [there(room.id)], spez: [] });
  await download();
  const object = server.rows('vrk_objekte').find(({ id }) => id === room.objekt_id)!;
  expect(await TestBed.inject(CheckOut).checkOut([object])).toBe(true);
});
afterEach(() => server.close());

const sql = async (text: string) =>
  (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;
const download = () => TestBed.inject(AccountDownload).run();
const there = (id: number) => {
  const row = server.rows('vrk_raumbuch').find((each) => each.id === id)!;
  return { ...row, online_id: id };
};
const newRoom = () => ({
  ...there(room.id),
  id: A,
  online_id: 0,
  bezeichnung: 'Archiv',
  barcode: '',
});
/** Somebody else sends a room as he has it now. */
const change = (id: number, changes: object, hint = '') =>
  call('daUpload', {
    raume: [{ ...there(id), ...changes }],
    spez: hint ? [{ target_id: id, spez_id: HINT, value: hint }] : [],
  });
const hintThere = () =>
  server.rows('vrk_spezifikation_value_raum').find(({ target_id }) => target_id === room.id)?.value;
const uploads = () => server.calls.filter(({ call: name }) => name === 'daUpload').length;

async function updaten(): Promise<void> {
  await TestBed.inject(UpdateRun).alone(new UploadResults());
}

it('asks about the new room of a colleague that both have changed since', async () => {
  const { ids } = (await call('daUpload', { raume: [newRoom()] })) as { ids: { neuID: string }[] };
  const archive = Number(ids[0].neuID);
  await download();
  await change(archive, { bezeichnung: 'Lager' });
  const before = uploads();
  await updaten();
  expect([uploads(), asked]).toEqual([before, []]);

  await sql(`UPDATE vrk_raumbuch SET bezeichnung = 'Keller' WHERE id = ${archive}`);
  await updaten();
  expect(asked).toEqual([expect.stringMatching(/Raumname \(hier Keller, dort Lager\)/)]);
  expect(there(archive).bezeichnung).toBe('Lager');
});

it.each([
  ['that was not changed here', '', []],
  [
    'that was saved here',
    `INSERT INTO vrk_spezifikation_value_raum (target_id, spez_id, value) VALUES ($, ${HINT}, '')`,
    [],
  ],
  [
    'whose change waits here',
    "UPDATE vrk_raumbuch SET bezeichnung = 'Diele' WHERE id = $",
    [
      /Raumname \(hier Diele, dort Flur\)$/,
      /Raumname \(hier Diele, dort Flur\), Hinweise für die Reinigung \(hier Vorsicht, dort leer\)$/,
    ],
  ],
])("doesn't put back what a colleague has entered in a room %s", async (_, work, questions) => {
  if (work) await sql(work.replace('$', `${room.id}`));
  await change(room.id, { bezeichnung: 'Flur' }, 'Vorsicht');
  await download();
  expect(
    await sql(`SELECT value FROM vrk_spezifikation_value_raum WHERE target_id = ${room.id}`),
  ).toEqual([{ value: 'Vorsicht' }]);
  await change(room.id, {});
  await updaten();
  expect(asked).toEqual(questions.map((each) => expect.stringMatching(each)));
  expect([there(room.id).bezeichnung, hintThere()]).toEqual(['Flur', undefined]);
});

it('keeps a changed room also where the server sends it though it was asked not to', async () => {
  await sql(`UPDATE vrk_raumbuch SET bezeichnung = 'Diele' WHERE id = ${room.id}`);
  await change(room.id, { bezeichnung: 'Flur' });
  const gateway = TestBed.inject(Server);
  const blob = gateway.blob.bind(gateway);
  vi.spyOn(gateway, 'blob').mockImplementation((func, params, options) =>
    blob(func, params, { ...options, body: {} }),
  );
  await download();
  expect(await sql(`SELECT bezeichnung FROM vrk_raumbuch WHERE id = ${room.id}`)).toEqual([
    { bezeichnung: 'Diele' },
  ]);
});

it('takes over what others enter in the fields of an object that is out, and sends its own beside it', async () => {
  const { objekt_id: id } = room;
  const object = { ...server.rows('vrk_objekte').find((each) => each.id === id)!, online_id: id };
  const fields = () =>
    server
      .rows('vrk_spezifikation_value_objekte')
      .filter(({ target_id }) => target_id === id)
      .map(({ spez_id, value }) => ({ target_id: id, spez_id, value }));
  const [own, other, emptied] = fields();
  const enter = (...spez: object[]) => call('daUpload', { objektes: [object], spez });
  await enter(own, { ...other, value: 'A-17' }, emptied);
  await download();
  await enter(own, { ...other, value: 'B-17' });
  await download();
  await enter(own, { ...other, value: 'C-17' }, emptied);
  await updaten();
  expect(fields().map(({ value }) => value)).toEqual([own.value, 'C-17', emptied.value]);

  await enter(own, { ...other, value: 'C-17' });
  await download();
  await sql(`UPDATE vrk_spezifikation_value_objekte SET value = '5'
    WHERE target_id = ${id} AND spez_id = ${own.spez_id}`);
  await updaten();
  expect(fields().map(({ value }) => value)).toEqual(['5', 'C-17']);
});

it('knows a new room again whose answer got lost just before the account came', async () => {
  await insert(db, 'vrk_raumbuch', newRoom());
  server.fail('daUpload', { kind: 'errorAfter' });
  await download();
  await updaten();
  const archives = server
    .rows('vrk_raumbuch')
    .filter(({ bezeichnung }) => bezeichnung === 'Archiv');
  const here = await sql("SELECT online_id FROM vrk_raumbuch WHERE bezeichnung = 'Archiv'");
  expect([here, asked]).toEqual([[{ online_id: archives[0].id }], []]);
  expect(archives).toHaveLength(1);
});
