import { dateText, dayText } from './date-text';

it.each([
  ['2024-05-03T08:15:00.000Z', undefined, '03.05.2024'],
  ['2024-05-03T08:15:00.000Z', 'H:mm', '03.05.2024 8:15'],
  ['2024-05-03 23:05:00', 'HH:mm', '03.05.2024 23:05'],
  ['2024-05-03T08:15:00+09:00', 'HH:mm', '03.05.2024 08:15'],
  ['2024-05-03', 'H:mm', '03.05.2024 0:00'],
  ['0000-00-00', undefined, ''],
  ['', 'H:mm', ''],
] as const)('%s as %s', (value, time, shown) => {
  expect(dateText(value, time)).toBe(shown);
});

it.each([
  ['2023-08-09', '09.08.2023'],
  ['2023-08-09 00:00:00', '09.08.2023'],
  ['0000-00-00', ''],
  ['09.08.2023', '09.08.2023'],
  ['2023-08-09, danach Wartung', '2023-08-09, danach Wartung'],
  [null, ''],
])('%s as a day, if it is one', (value, shown) => {
  expect(dayText(value)).toBe(shown);
});
