import { testDatabase } from '../../../../../testing/database';
import { A, B, C } from '../../../../../testing/places';
import { insert } from '../../../../../testing/rows';
import { qb } from '../../../../services/db/statements';
import { leftPhotos, makeDue } from './left-photos';

it('finds the photos that no upload takes along, and makes due what the server can place', async () => {
  const db = testDatabase();
  await insert(db, 'vrk_raumbuch', { id: 1, geschoss: 9, online_id: 1 });
  await insert(db, 'vrk_raumbuch', { id: 2, geschoss: 9, online_id: 2, in_bearbeitung: 1 });
  await insert(db, 'vrk_objekte', { id: 3, online_id: 3, in_bearbeitung: 1 });
  await insert(db, 'vrk_raumbuch_gebaeude', { id: 5, online_id: 5, objekt_id: 3 });
  await insert(db, 'vrk_stoerung', { id: A });
  await insert(db, 'vrk_anlagen', { id: 7, online_id: 7, in_bearbeitung: 1 });
  await insert(db, 'vrk_anlagen_teile', { id: 7, online_id: 7, anlage_id: 7 });
  await insert(db, 'vrk_raumbuch_quickcheck', { id: B });
  await insert(db, 'vrk_equipment', { id: 8, online_id: 8, online: 0, in_bearbeitung: 0 });
  await insert(db, 'vrk_equipment', { id: 9, online_id: 9, online: 0, in_bearbeitung: 1 });
  const photo = (fname: string, tp: string, lokalid: number, more = {}) =>
    insert(db, 'bilder_protokoll', { fname, tp, lokalid, ...more });

  await photo('of a changed room', 'raeume', 2);
  await photo('of a component of a changed installation', 'teile', 7);
  await photo('in an object that is out', 'gebaeude', 5, { objekt_id: 3 });
  await photo('of a fault', 'stobilder', A);
  await photo('of a quick check', 'qcrbilder', 5, { objekt_id: B });
  await photo('of a floor that is gone', 'etagen', 8);
  await photo('of changed equipment', 'eqbilder', 9);
  await photo('due', 'anlagen', A, { onlineid: 70, tosend: 1 });
  await photo('of a room with nothing else to send', 'raeume', 1);
  await photo('of a room that is gone', 'raeume', 4);
  await photo('of equipment that only lies in the stock', 'eqbilder', 8);
  await photo('of a new room that is gone', 'raeume', C);

  const left = await leftPhotos(db);
  expect(left.map(({ fname }) => fname)).toEqual([
    'due',
    'of a room with nothing else to send',
    'of a room that is gone',
    'of equipment that only lies in the stock',
    'of a new room that is gone',
  ]);
  await makeDue(
    db,
    left.map(({ id }) => id),
  );
  const due = qb.selectFrom('bilder_protokoll').select(['lokalid', 'onlineid']);
  const { rows } = await db.query(due.where('tosend', '=', 1));
  expect(rows.map(({ lokalid, onlineid }) => [lokalid, onlineid])).toEqual([
    [A, 70],
    [1, 1],
    [4, 4],
    [8, 8],
  ]);
});
