import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../../../../server/server';
import { insert } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { Files } from '../../../platform/files';
import { DbService } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import { ObjectCache } from '../../../services/places/objects';
import { changedHere } from '../../../services/records/server-notes';
import { ToolsService } from '../../../services/state/tools.service';
import { DownloadSearch } from '../../../services/transfer/download/download-search';
import { select } from '../../list/rows/selection';
import { storeRecord } from '../../record/store-record';
import { rowOf, storedDefect } from './mgl-data';
import { mglDownload } from './mgl-download';

let server: TrialServer;
let db: DbService;
let search: ReturnType<typeof newSearch>;

const newSearch = () => new DownloadSearch(mglDownload());

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  search = TestBed.runInInjectionContext(newSearch);
});
afterEach(() => server.close());

it('takes a defect of a quick check over with its fields and photos, where its form finds them', async () => {
  const defect = server.rows('vrk_mangel').find(({ qc_id, bilder }) => qc_id && bilder)!;
  await search.find();
  const row = search.rows().find(({ id }) => id === defect.id)!;
  expect(row).toMatchObject({ title: defect.bezeichnung, list: 0 });
  expect(row.lines.at(-1)).toEqual({ label: 'MANGEL.type', text: 'Raum' });
  select(search.rows, true, [row]);
  expect(await search.download()).toBe(true);

  const [{ id, ...stored }] = (await db.query(qb.selectFrom('vrk_mangel').selectAll())).rows;
  const { bezeichnung, raum_id, datum, mangel_prio, qc_id, bilder } = defect;
  const same = { bezeichnung, raum_id, datum, mangel_prio, qc_id, bilder };
  expect(stored).toMatchObject({ ...same, online_id: defect.id });
  const values = (await db.query(qb.selectFrom('vrk_mangel_spez').selectAll())).rows;
  const entered = server.rows('vrk_mangel_spez').filter(({ target_id }) => target_id === defect.id);
  expect(values.map(({ target_id, spez_id, value }) => [target_id, spez_id, value])).toEqual(
    entered.map(({ spez_id, value }) => [id, spez_id, value]),
  );
  const photos = await TestBed.inject(Files).list(`Tarvo/qcmglbilder/q${id}`);
  expect(photos.map(({ name }) => name)).toEqual(JSON.parse(defect.bilderliste!));

  // saved as it is, it can be refreshed without a question
  await storeRecord(db, 'mangel', id, rowOf((await storedDefect(db, id))!));
  expect(await changedHere(db, 'mangel', [id])).toEqual(new Set());
});

it('offers the objects that have the module and that the user may see there', async () => {
  const object = (id: number, module: string) => ({ id, kurzname: `O${id}`, module });
  await insert(db, 'vrk_objekte', object(1, 'mangel'), object(2, 'mangel,ticket'), object(3, ''));
  await TestBed.inject(ObjectCache).getObjekteArray();
  const offered = () => search.kind.fields.at(-1)!.items!().map(({ id }) => id);
  expect(offered()).toEqual([1, 2]);
  TestBed.inject(ToolsService).objekteRechte.set({ mangel: [2, 3] });
  expect(offered()).toEqual([2]);
});
