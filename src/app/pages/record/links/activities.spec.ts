import { testDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import { getlocalDate } from '../../../services/formats/dates';
import { isDue } from '../../akt/due';
import { activitiesWithCode, equipmentActivities, remoteActivity } from './activities';

it('finds the open activities at a code, whatever signs the code holds', async () => {
  const db = testDatabase();
  const activity = {
    akt_name: 'Prüfung',
    akt_reftyp: 'tk',
    akt_startdatum: '2026-07-01 08:00:00',
    akt_enddatum: '2026-07-01 09:30:00',
    akt_eqbarcodes: "A%1',B_2",
  };
  await insert(
    db,
    'vrk_aktivitaeten',
    { ...activity, akt_id: 1, rma_id: 4, isbeacon: 1, sort_id: 9 },
    { ...activity, akt_id: 2, akt_startdatum: '2026-06-30 08:00:00', sort_id: 9 },
    { ...activity, akt_id: 3, akt_status: 2 },
    { ...activity, akt_id: 4, akt_reftyp: 'qs' },
  );
  expect(await activitiesWithCode(db, "%1'")).toMatchObject([
    { id: 2, akttyp: 'akt', beacon: 0 },
    { id: 1, akttyp: 'rma', beacon: 9, date: '01.07.2026', period: '08:00-09:30' },
  ]);
  expect(await activitiesWithCode(db, 'A_1')).toEqual([]);
  expect(await activitiesWithCode(db, "%1'", ['qs'])).toMatchObject([{ id: 4 }]);
});

it('is due from its start on by the clock on the wall, and near its beacon', () => {
  const { start } = remoteActivity({ startdatum: '2026-07-01 08:00:00' } as never);
  const due = (hour: number, minute: number, beacon = 0, inRange: number[] = []) => {
    vi.useFakeTimers({ now: new Date(2026, 6, 1, hour, minute) });
    const now = getlocalDate();
    vi.useRealTimers();
    return isDue({ start, beacon } as never, now, inRange);
  };
  expect([due(7, 59), due(8, 0)]).toEqual([false, true]);
  expect([due(8, 0, 9, [3]), due(8, 0, 9, [3, 9]), due(7, 59, 9, [9])]).toEqual([
    false,
    true,
    false,
  ]);
  const noStart = remoteActivity({ startdatum: '0000-00-00 00:00:00' } as never);
  expect(isDue(noStart, getlocalDate(), [])).toBe(true);
  expect(noStart).toMatchObject({ date: '', period: '' });
});

it('offers the activities with equipment and their tours, but not what is here already', async () => {
  const db = testDatabase();
  await insert(db, 'vrk_aktivitaeten', { akt_id: 1 }, { akt_id: 5 });
  const akt = [{ id: '1' }, { id: '2', name: 'Leitern prüfen' }];
  const tour = { datum: '2026-07-01', rma_startdatum: '2026-07-01 08:00:00' };
  const aktrma = [
    { ...tour, id: '7', name: 'Monatsprüfung' },
    { ...tour, id: '8', name: 'Schon hier' },
  ];
  const aktrmad = [
    { ref: '7', datumref: '2026-07-01', id: 4 },
    { ref: '7', datumref: '2026-08-01', id: 6 },
    { ref: '8', datumref: '2026-07-01', id: 5 },
  ];
  expect(await equipmentActivities(db, { akt, aktrma, aktrmad } as never)).toMatchObject([
    { id: 2, akttyp: 'akt', beacon: 0 },
    { id: 7, akttyp: 'rma', members: [4] },
  ]);
});
