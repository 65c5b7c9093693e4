import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import type { DbService } from '../../services/db/db.service';
import { type AktItem, loadActivities } from './akt-items';

let db: DbService;
beforeEach(() => {
  db = testDatabase();
});

const single = async () => (await loadActivities(db)).AKTs;
const start = (akt_startdatum: string) => ({ akt_startdatum, akt_reftyp: 'tk' });

it('lists every activity, also one whose location or tour is not on the device', async () => {
  await insert(db, 'vrk_standorte', { sort_id: 4, sort_name: 'Keller', objekt_name: 'Schule' });
  await insert(
    db,
    'vrk_aktivitaeten',
    { akt_id: 1, akt_name: 'spät', ...start('2026-07-02 08:00:00'), sort_id: 4, isbeacon: 1 },
    { akt_id: 2, akt_name: 'früh', ...start('2026-07-01 08:00:00'), sort_id: 9 },
    { akt_id: 3, akt_name: 'allein', ...start('2026-07-03'), akt_typ: 'regelmessig', rma_id: 5 },
  );
  expect(await single()).toMatchObject([
    { name: 'früh', sort: '', start: '2026-07-01T08:00:00.000Z', beacon: 0 },
    { name: 'spät', sort: 'Keller', objekt: 'Schule', beacon: 4 },
    { name: 'allein' },
  ]);
});

it.each([
  [1, 'nothing done', [], [1], false],
  [1, 'the first done', [1], [1, 2], false],
  [1, 'a later one done', [2], [1], false],
  [1, 'all done', [1, 2, 3], [1, 2, 3], true],
  [0, 'no sequence', [], [1, 2, 3], false],
])('opens the activities of a tour in the order of its list (%i, %s)', async (...values) => {
  const [rma_abfolge, , done, open, df] = values;
  const members = [3, 2, 1].map((akt_id) => ({
    akt_id,
    akt_typ: 'regelmessig',
    rma_id: 5,
    // times of their own, and another order than in the list
    ...start(`2026-07-0${4 - akt_id} 08:00:00`),
    akt_status: done.includes(akt_id) ? 2 : 1,
  }));
  await insert(db, 'vrk_aktivitaeten', ...members);
  // the fourth has gone up already
  await insert(db, 'vrk_aktrm', { rma_id: 5, rma_abfolge, detail: '[4,1,2,"3"]' });
  const { AKTs, RM } = await loadActivities(db);
  expect([AKTs, RM[0].members.map(({ id }) => id), RM[0].df]).toEqual([[], [1, 2, 3], df]);
  expect(RM[0].members.map(({ abfolge }) => abfolge)).toEqual(rma_abfolge ? [2, 3, 4] : [0, 0, 0]);
  expect(RM[0].members.filter(({ opens }) => opens).map(({ id }) => id)).toEqual(open);
});

it('shows a service check as its parts, each with its own state', async () => {
  const check = { akt_reftyp: 'qs', akt_ref: 7, akt_status: 2, ctaf: 2, totf: 2 };
  const akt_taetigkeitdata = '{"qsarray":{"qs":[1,1],"bb":[1,0],"rb":[]}}';
  await insert(db, 'vrk_aktivitaeten', { akt_id: 1, ...check, akt_taetigkeitdata });
  await insert(db, 'vrk_audits', { id: 7, cta: 3, total: 5 });
  const parts = async () =>
    (await single()).map(({ typ2, status, cls, df }: AktItem) => [typ2, status, cls, df]);
  expect(await parts()).toEqual([['Qs', '3/5', 'yc', true]]);
  await insert(db, 'vrk_anlagen_bewertungen', { audit_id: 7, ctaf: 2, totf: 2, totu: 1, typ: '' });
  await insert(db, 'vrk_raumbuch_bewertung', { audit_id: 7, totf: 4, totu: 2 });
  const rated = [
    ['Tb', '2/2/1', 'gc', false],
    ['Rb', '0/4/2', 'rc', false],
  ];
  expect(await parts()).toEqual([['Qs', '3/5', 'yc', true], ...rated]);
  await db.query({ sql: 'UPDATE vrk_audits SET hide = 1', parameters: [] });
  expect(await parts()).toEqual(rated);
  await db.query({ sql: "UPDATE vrk_aktivitaeten SET akt_taetigkeitdata = '?'", parameters: [] });
  expect(await parts()).toEqual(rated);
});
