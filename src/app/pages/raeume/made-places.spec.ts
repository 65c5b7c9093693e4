import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { provideFiles } from '../../../testing/files';
import { insert } from '../../../testing/rows';
import { DbService } from '../../services/db/db.service';
import { ElementDeletion } from '../../services/elements/delete.service';
import { createBuilding, createFloor } from '../../services/places/create';
import { deleteUnused } from './made-places';

it.each([
  ['nothing', undefined, 0, 0],
  ['a room', 'vrk_raumbuch', 1, 1],
  ['an installation', 'vrk_anlagen', 1, 0],
] as const)(
  'of a building and floor with %s, only what is empty goes',
  async (_, table, ...left) => {
    TestBed.configureTestingModule({
      providers: [
        provideDatabase(),
        provideFiles(),
        provideIonicAngular(),
        provideTranslateService(),
      ],
    });
    const db = TestBed.inject(DbService);
    const place = { objekt_id: 1, bezeichnung: 'Anbau' };
    const gebaeude = await createBuilding(db, place);
    const etage = await createFloor(db, { ...place, gebaeude });
    if (table === 'vrk_raumbuch') await insert(db, table, { id: 5, geschoss: etage });
    if (table === 'vrk_anlagen') await insert(db, table, { id: 5, geb_id: gebaeude });
    const deletion = TestBed.inject(ElementDeletion);
    const made = { gebaeude: [gebaeude], raeume: [etage] };
    await deleteUnused(db, TestBed.inject(TranslateService), deletion, made);
    const { rows } = await db.query<object>({
      sql: `SELECT (SELECT count(*) FROM vrk_raumbuch_gebaeude) AS buildings,
      (SELECT count(*) FROM vrk_raumbuch WHERE geschoss = 0) AS floors`,
      parameters: [],
    });
    expect(Object.values(rows[0])).toEqual(left);
  },
);
