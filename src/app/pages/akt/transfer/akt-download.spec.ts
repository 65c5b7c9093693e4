/*
 * Looks up by title what the search shows as the object of four entries. The locations are copied
 * from a test server into the local database first, then the search runs with its default filter.
 */
import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import { insert } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { DbService } from '../../../services/db/db.service';
import { aktDownload } from './akt-download';

it('says of each activity, and of each tour by its parts, for which object it is', async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  const server = await signedIn();
  // Just the local copy is altered: the search takes object names from the locations on the device
  // and not from the reply, so a tour with parts in both objects has to show two names.
  const locations = server.rows('vrk_standorte').map((each) =>
    // one that lies between two objects
    each.sort_name?.endsWith('Küche') ? { ...each, objekt_name: 'Mensa' } : each,
  );
  await insert(TestBed.inject(DbService), 'vrk_standorte', ...locations);
  const { find, filter } = TestBed.runInInjectionContext(aktDownload);
  const rows = new Map((await find(filter())).map(({ title, lines }) => [title, lines]));
  await server.close();
  const objektOf = (title: string) =>
    rows.get(title)!.find(({ label }) => label === 'GENERAL.FM.object')!.text;
  expect(objektOf('Rundgang Erdgeschoss')).toBe('Grundschule Lindenstraße');
  expect(objektOf('Schließrunde Rathaus')).toBe('Rathaus Bahnhofstraße');
  expect(objektOf('Wochenkontrolle Kita')).toBe('Kita Am Anger, Mensa');
  // its location is newer than the device
  expect(objektOf('Lager im Außendepot sichten')).toBe('');
});
