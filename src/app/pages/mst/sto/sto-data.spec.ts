import { type Fault, newFault, withDeadline } from './sto-data';

const deviceZone = process.env['TZ'];

afterEach(() => {
  vi.useRealTimers();
  if (deviceZone === undefined) delete process.env['TZ'];
  else process.env['TZ'] = deviceZone;
});

const prio = (rz: string, re: string) => ({ id: 1, name: '', color: '', standard: 1, rz, re });

describe.each([
  ['Europe/Berlin', '2026-07-10T12:30:00Z'],
  ['America/St_Johns', '2026-07-10T17:00:00Z'],
  ['Asia/Kolkata', '2026-07-10T09:00:00Z'],
  ['UTC', '2026-07-10T14:30:00Z'],
])('at half past two in %s', (zone, now) => {
  it.each([
    ['45', 'm', '2026-07-10 15:15:00'],
    ['2', 'h', '2026-07-10 16:30:00'],
    ['3', 'd', '2026-07-13 14:30:00'],
    ['3', 'x', '2026-07-10 14:30:00'],
    ['', 'h', '2026-07-10 14:30:00'],
  ])('%s %s later it is %s, for a new fault as for a stored one', (rz, re, datum) => {
    process.env['TZ'] = zone;
    vi.useFakeTimers({ now: new Date(now) });
    const fault = newFault({ userId: 1, prio: prio(rz, re), conf: () => '' }, {});
    expect(fault).toMatchObject({ cdate: '2026-07-10 14:30:00', datum });
    const stored = { ...fault, datum: '2026-01-01 00:00:00' };
    expect(withDeadline(stored, prio(rz, re)).datum).toBe(datum);
  });
});

it('counts hours and days on the clock, also in the night in which it is changed', () => {
  process.env['TZ'] = 'Europe/Berlin';
  const fault = { cdate: '2026-03-28 22:30:00' } as Fault;
  const later = (rz: string, re: string) => withDeadline(fault, prio(rz, re)).datum;
  expect([later('12', 'h'), later('1', 'd'), later('720', 'm')]).toEqual([
    '2026-03-29 10:30:00',
    '2026-03-29 22:30:00',
    '2026-03-29 11:30:00',
  ]);
});

it('a deadline stays where nothing is known to count from', () => {
  const fault = { cdate: '0000-00-00 00:00:00', datum: '2026-03-28 08:00:00' } as Fault;
  expect(withDeadline(fault, prio('2', 'h'))).toEqual(fault);
  expect(withDeadline({ ...fault, cdate: '2026-01-01 00:00:00' }, undefined).datum).toBe(
    fault.datum,
  );
});
