import { newReading, type Reading, type ReadingEntry, readingsIn, recounted } from './readings';

const reading = (ev_datum: string, ev_zaehlerstand: number | string, id: number | string = 1) =>
  ({ id, ev_datum, ev_zaehlerstand, online_id: 0 }) satisfies Reading;
const MARCH = reading('2027-03-01T10:00:00.000Z', 100);
const APRIL = reading('2027-04-01T23:30:00.000Z', 150, 2);
const EXCHANGED = [reading('2027-03-01', 900), reading('2027-04-01', 20, 2)];
/** As the server writes it. */
const SENT = reading('2027-04-01 08:00:00', '1234,50', '17');

const typed = (
  ablesungtext: string,
  ablesungdatum: string,
  readmodus: 0 | 1 = 0,
): ReadingEntry => ({
  readmodus,
  ablesungtext,
  ablesungdatum,
  bemerkung: '',
});
const used = (ablesungtext: string, ablesungdatum: string) => typed(ablesungtext, ablesungdatum, 1);

it.each<[string, Reading[], ReadingEntry, string, object]>([
  ['the first', [], typed('7.5', '2027-04-01'), '', { id: 1, ev_zaehlerstand: 7.5, dif: 7.5 }],
  ['one as before', [MARCH, APRIL], typed('150', '2027-04-02'), '1.00', { id: 3, dif: 0 }],
  [
    'a lower one',
    [MARCH, APRIL],
    typed('149', '2027-04-02'),
    '1.00',
    { refused: 'ENERGIE.message12' },
  ],
  [
    'one of the same day',
    [APRIL, MARCH],
    typed('160', '2027-04-01T00:10:00.000Z'),
    '1.00',
    { refused: 'ENERGIE.message13' },
  ],
  [
    'a lower one of before',
    [MARCH, APRIL],
    typed('140', '2027-03-31'),
    '1.00',
    { refused: 'ENERGIE.message12' },
  ],
  [
    'less than before an exchange',
    EXCHANGED,
    typed('30', '2027-05-01'),
    '1.00',
    { refused: 'ENERGIE.message12', highest: EXCHANGED[0] },
  ],
  [
    'one after those of the server',
    [SENT],
    typed('1244.5', '2027-04-02'),
    '1.00',
    { id: 18, dif: 10 },
  ],
  [
    'one of the day of the server',
    [SENT],
    typed('1244.5', '2027-04-01'),
    '1.00',
    { refused: 'ENERGIE.message13' },
  ],
  [
    'a consumption',
    [SENT],
    used('100', '2027-04-02'),
    '10.00',
    { ev_zaehlerstand: 1244.5, dif: 10 },
  ],
  [
    'one that is rounded',
    [MARCH],
    used('10', '2027-04-02'),
    '3',
    { ev_zaehlerstand: 103.33, dif: 3.33 },
  ],
  [
    'one by an old factor',
    [MARCH],
    used('10', '2027-04-02'),
    '2,5',
    { ev_zaehlerstand: 104, dif: 4 },
  ],
  [
    'a sum without a tail',
    [reading('2027-03-01', 0.1)],
    used('0.2', '2027-04-02'),
    '1',
    { ev_zaehlerstand: 0.3 },
  ],
  [
    'a late consumption',
    [APRIL],
    used('5', '2027-04-01'),
    '0',
    { refused: 'ENERGIE.message17', header: 'error' },
  ],
  [
    'a consumption that was typed before a colleague has read the meter',
    [MARCH, APRIL],
    { ...used('70', '2027-04-02'), since: MARCH.ev_datum },
    '1',
    { ev_zaehlerstand: 170, dif: 20 },
  ],
  [
    'one that the colleague has read more than',
    [MARCH, APRIL],
    { ...used('40', '2027-04-02'), since: MARCH.ev_datum },
    '1',
    { refused: 'ENERGIE.readsince' },
  ],
  ['one by no factor', [APRIL], used('5', '2027-04-02'), '', { refused: 'ENERGIE.nofactor' }],
  [
    'one by the factor 0',
    [APRIL],
    used('5', '2027-04-02'),
    '0.00',
    { refused: 'ENERGIE.nofactor' },
  ],
])('judges %s', (_, readings, entry, factor, expected) => {
  expect(newReading(readings, entry, factor)).toMatchObject(expected);
});

it('counts from what is left once a reading in between is gone', () => {
  const typo = newReading([MARCH], typed('500', '2027-04-02'), '10') as Reading;
  const consumed = newReading([MARCH, typo], used('100', '2027-04-03'), '10') as Reading;
  const last = newReading([MARCH, typo, consumed], typed('520', '2027-04-04'), '10') as Reading;
  expect([consumed.ev_zaehlerstand, last.dif]).toEqual([510, 10]);
  const now = recounted([{ ...MARCH, online_id: 4 }, last, consumed], '10');
  expect(now.map(({ ev_zaehlerstand, dif }) => [ev_zaehlerstand, dif])).toEqual([
    [100, undefined],
    [520, 410],
    [110, 10],
  ]);
});

it('takes a text that it can not read for no empty list', () => {
  const texts = ['', null, 'null', '[]', '[{"id":1', '5'];
  expect(texts.map(readingsIn)).toEqual([[], [], [], [], undefined, undefined]);
});
