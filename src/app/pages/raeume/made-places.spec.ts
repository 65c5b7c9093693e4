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
  ['nothing', {}, 0, 0],
  ['a room', { vrk_raumbuch: { geschoss: 1000000 } }, 1, 1],
  ['an installation', { vrk_anlagen: { geb_id: 1000000 } }, 1, 0],
  ['a meter', { vrk_energie: { geb_id: 1000000 } }, 1, 0],
  ['a fault', { vrk_stoerung: { geb_id: 1000000 } }, 1, 0],
  ['nothing yet in data collection', { vrk_objekte: { in_bearbeitung: 1 } }, 1, 1],
])(
  'of a building and floor with %s, only what is empty goes, if the user agrees',
  async (_, rows, ...after) => {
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
    for (const [table, row] of Object.entries(rows))
      await insert(db, table as 'vrk_anlagen', { id: 1, ...row });
    const deletion = TestBed.inject(ElementDeletion);
    const made = { gebaeude: [gebaeude], raeume: [etage] };
    const translate = TestBed.inject(TranslateService);
    const left = async (agrees: boolean) => {
      await deleteUnused(db, translate, deletion, made, async () => agrees);
      const { rows } = await db.query<object>({
        sql: `SELECT (SELECT count(*) FROM vrk_raumbuch_gebaeude) AS buildings,
        (SELECT count(*) FROM vrk_raumbuch WHERE geschoss = 0) AS floors`,
        parameters: [],
      });
      return Object.values(rows[0]);
    };
    expect(await left(false)).toEqual([1, 1]);
    expect(await left(true)).toEqual(after);
  },
);
