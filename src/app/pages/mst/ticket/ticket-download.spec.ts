import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../../../../server/server';
import { signedIn } from '../../../../testing/server';
import { Files } from '../../../platform/files';
import { DbService } from '../../../services/db/db.service';
import { ToolsService } from '../../../services/state/tools.service';
import { DownloadSearch } from '../../../services/transfer/download/download-search';
import { select } from '../../list/rows/selection';
import { ticketDownload } from './ticket-download';

let server: TrialServer;
let search: ReturnType<typeof newSearch>;

const newSearch = () => new DownloadSearch(ticketDownload());

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  const value = `[{"id":"4","name":"Demir","objekt_id":"1"},
    {"id":"3","name":"Albrecht","objekt_id":"2"},{"id":"4","name":"Demir","objekt_id":"3"}]`;
  TestBed.inject(ToolsService).config.set([{ key: 'arTicketBearbeiter', value }]);
  search = TestBed.runInInjectionContext(newSearch);
});
afterEach(() => server.close());

it('takes over a ticket with its values and photos', async () => {
  const sql = async (text: string) =>
    (await TestBed.inject(DbService).query({ sql: text, parameters: [] })).rows;
  await search.find();
  const found = new Set(search.rows().map(({ id }) => id));
  const values = server.rows('vrk_spezifikation_value_ticket');
  const ticket = server
    .rows('vrk_ticket')
    .find(({ id, bilder }) => found.has(id) && bilder && values.some((v) => v.target_id === id))!;
  select(
    search.rows,
    true,
    search.rows().filter(({ id }) => id === ticket.id),
  );
  expect(await search.download()).toBe(true);
  const given = { id: 1000000, online_id: ticket.id, ref_id: 0, bildernamen: '' };
  expect(await sql('SELECT * FROM vrk_ticket')).toEqual([{ ...ticket, ...given }]);
  expect(await sql('SELECT target_id, value FROM vrk_spezifikation_value_ticket')).toEqual(
    values
      .filter(({ target_id }) => target_id === ticket.id)
      .map(({ value }) => ({ target_id: 1000000, value })),
  );
  const photos = await TestBed.inject(Files).list('Tarvo/ticketbilder/t1000000');
  expect(photos.map(({ name }) => name)).toEqual(JSON.parse(ticket.bilderliste!));
});

it('asks for the person that is shown: another object has others', async () => {
  const { filter, fields } = search.kind;
  const people = () => fields.find(({ name }) => name === 'userid')!.items!();
  const found = async (oid: number, userid: number) => {
    filter.set({ days: 20, userid, oid });
    await search.find();
    return search.rows().map(({ id }) => id);
  };
  const ofDemir = await found(0, 4);
  expect(people().map(({ name }) => name)).toEqual(['Demir', 'Albrecht']);
  const inObject = await found(2, 4);
  expect(people().map(({ name }) => name)).toEqual(['Albrecht']);
  expect(inObject).toEqual(await found(2, 0));
  expect(inObject.length * ofDemir.length).toBeGreaterThan(0);
  expect(inObject.filter((id) => ofDemir.includes(id))).toEqual([]);
});
