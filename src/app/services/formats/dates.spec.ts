import {
  converttoJSDate,
  converttoSQLiteDate,
  converttoSQLiteDatetime,
  converttoTextDate,
  getDateTeil,
  getlocalDate,
  getTime,
} from './dates';

const deviceZone = process.env['TZ'];

afterEach(() => {
  vi.useRealTimers();
  if (deviceZone === undefined) delete process.env['TZ'];
  else process.env['TZ'] = deviceZone;
});

describe.each([
  ['UTC', '2024-03-11T04:30:00.123Z', '2024-03-11 04:30:00'],
  ['Europe/Berlin', '2024-07-10T22:30:00Z', '2024-07-11 00:30:00'],
  ['Europe/Berlin', '2024-01-10T23:30:00Z', '2024-01-11 00:30:00'],
  ['America/New_York', '2024-03-10T04:30:00Z', '2024-03-09 23:30:00'],
  ['America/St_Johns', '2024-01-11T03:00:00Z', '2024-01-10 23:30:00'],
  ['Asia/Kolkata', '2024-01-10T18:30:00Z', '2024-01-11 00:00:00'],
])('in %s at %s', (zone, moment, wallClock) => {
  beforeEach(() => {
    process.env['TZ'] = zone;
  });

  it('keeps the digits of the wall clock from the device to the database and back', () => {
    vi.useFakeTimers({ now: new Date(moment) });
    const now = getlocalDate();
    expect(converttoSQLiteDatetime(now)).toBe(wallClock);
    expect(converttoSQLiteDate(now)).toBe(wallClock.slice(0, 10));
    expect(converttoJSDate(wallClock)).toBe(`${wallClock.replace(' ', 'T')}.000Z`);
  });

  it('keeps a wall clock time that the clock change leaves out', () => {
    expect(converttoJSDate('2024-03-31 02:30:00')).toBe('2024-03-31T02:30:00.000Z');
    expect(converttoJSDate('2024-03-10 02:30:00')).toBe('2024-03-10T02:30:00.000Z');
  });
});

it.each([
  [converttoJSDate, '2024/3/1', '2024-03-01T00:00:00.000Z'],
  [converttoJSDate, '2024-3-1 8:5:0', '2024-03-01T08:05:00.000Z'],
  [converttoJSDate, '0000-00-00', ''],
  [converttoJSDate, '0000-00-00 00:00:00', ''],
  [converttoJSDate, null, ''],
  [converttoSQLiteDate, '', '0000-00-00'],
  [converttoSQLiteDate, '1970-01-01T00:00:00.000Z', '0000-00-00'],
  [converttoSQLiteDatetime, '', '0000-00-00 00:00:00'],
  [converttoSQLiteDatetime, '1970-01-01T00:00:00.000Z', '0000-00-00 00:00:00'],
  [converttoSQLiteDatetime, '0000-00-00', '0000-00-00'],
  [converttoTextDate, '2024-03-10 08:15:30', '10.03.2024'],
  [converttoTextDate, '0000-00-00', '00.00.0000'],
  [converttoTextDate, '0000-00-00 00:00:00', '00.00.0000'],
])('%o of %o is %o', (convert, given, expected) => {
  expect(convert(given)).toBe(expected);
});

it('compares days whatever the time of day', () => {
  expect(getDateTeil('2024-03-10T23:59:00.000Z')).toEqual(getDateTeil('2024-03-10'));
  expect(getDateTeil('2024-03-11') > getDateTeil('2024-03-10T23:59:00.000Z')).toBe(true);
});

it('writes the span of an activity', () => {
  expect(getTime('2024-03-10 08:00:00', '2024-03-10 09:30:00')).toBe(' 08:00 - 09:30');
  expect(getTime('2024-03-10 08:00:00', '')).toBe(' 08:00 - ');
  expect(getTime('', '')).toBe('');
});
