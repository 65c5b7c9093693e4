/*
 * Checks checkMst and checkedText against a trial server, taking the expected report from the
 * server's own rows.
 */
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';

import type { TrialServer } from '../../../../server/server';
import { signedIn } from '../../../testing/server';
import { Server } from '../../services/server/call';
import { checkedText, checkMst } from './check-mst';

let server: TrialServer;
beforeEach(async () => (server = await signedIn()));
afterEach(() => server.close());

it('tells what is open on an element, and what is not', async () => {
  // A falsy status marks the report as open, and without a room id there would be no element to
  // ask for.
  const open = server.rows('vrk_stoerung').find(({ status, raum_id }) => !status && raum_id)!;
  const found = await checkMst(TestBed.inject(Server), 'Raum', open.raum_id!);
  expect(found).toEqual([{ nr: open.nr, beschreibung: open.beschreibung }]);
  const none = await checkMst(TestBed.inject(Server), 'Objekt', 1);

  const translate = TestBed.inject(TranslateService);
  expect(checkedText(translate, 'Raum', found)).toBe('Störungen im Raum');
  // The fourth argument switches to the ticket wording, and an empty list picks its "nomatch"
  // text.
  expect(checkedText(translate, 'Objekt', none, true)).toBe(
    'Es gibt kein passendes Ticket im Objekt',
  );
});
