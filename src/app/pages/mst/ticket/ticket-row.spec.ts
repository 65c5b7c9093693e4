import type { TranslateService } from '@ngx-translate/core';

import { testDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import { localTickets } from './ticket-row';

const translate = { instant: (key: string) => key.split('.').at(-1) } as TranslateService;

it.each([
  ['raum', 7, 'room – Altbau › Flur'],
  ['gebaeude', 7, 'building – Altbau'],
  ['anlage', 7, 'unit'],
  ['raum', 0, 'room'],
  ['objekt', 7, 'object'],
  // only the server makes these
  ['teil', 7, ''],
  [null, 0, ''],
])('a ticket on "%s" says where that is', async (typ, target, text) => {
  const db = testDatabase();
  await insert(db, 'vrk_raumbuch_gebaeude', { id: 7, bezeichnung: 'Altbau' });
  await insert(db, 'vrk_raumbuch', { id: 7, bezeichnung: 'Flur', gebaeude: 7 });
  await insert(db, 'vrk_ticket', { typ, target });
  const [{ lines }] = await localTickets(db, translate);
  expect(lines.at(-1)!.text!.replaceAll('\u00a0', ' ')).toBe(text);
});
