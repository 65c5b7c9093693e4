import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../../../../../server/server';
import { insert } from '../../../../../testing/rows';
import { signedIn } from '../../../../../testing/server';
import { wanted } from '../../../../../testing/wanted';
import { type Db, DbService } from '../../../../services/db/db.service';
import { ELEMENTS } from '../../../../services/elements/kinds';
import { valuesOf } from '../../../../services/elements/spez';
import { noteSent } from '../../../../services/records/server-notes';
import { UnguardedRecords } from '../../../../services/transfer/before/unguarded.service';
import { DownloadRoad } from '../../../../services/transfer/download/download-road.service';
import { RecordPost } from '../../../../services/transfer/upload/record-post.service';
import { UploadResults } from '../../../../services/transfer/upload/upload-results';
import { mglDownload } from '../../../mst/mgl/mgl-download';
import { mnDownload } from '../../../mst/mn/mn-download';
import { stoDownload } from '../../../mst/sto/sto-download';
import { ticketDownload } from '../../../mst/ticket/ticket-download';
import { checkData, unchangedStock, unsentWork } from './unsent-work';
import type { LookedAt } from './untouched';

const KINDS = {
  stoerungen: [stoDownload, 'STO.malfunctions', 'beschreibung', 'stobilder'],
  mangel: [mglDownload, 'MANGEL.defects', 'bezeichnung', 'mglbilder'],
  ticket: [ticketDownload, 'TICKET.tickets', 'beschreibung', 'ticketbilder'],
  massnahmen: [mnDownload, 'MN.measures', 'beschreibung', 'stmnbilder'],
} as const;

let server: TrialServer;
let db: DbService;

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
});
afterEach(() => server.close());

const sql = async (text: string, on: Db = db) =>
  (await on.query<{ id: number; online_id: number }>({ sql: text, parameters: [] })).rows;

/** Takes a record over that has values in its own fields. */
async function taken(kind: LookedAt) {
  const { table, lock } = ELEMENTS[kind];
  const filled = new Set(server.rows(valuesOf(kind)).map(({ target_id }) => target_id));
  const { id } = (server.rows(table) as { id: number; mn_art?: string }[]).find(
    ({ id, mn_art = 'Standart' }) => filled.has(id) && mn_art === 'Standart',
  )!;
  const { fetch } = TestBed.runInInjectionContext<{
    fetch: ReturnType<typeof mglDownload>['fetch'];
  }>(KINDS[kind][0]);
  await TestBed.inject(DownloadRoad).take(lock, wanted([id]), (_, take) =>
    fetch([[id], []], [], take),
  );
  return (await sql(`SELECT id, online_id FROM ${table}`))[0];
}

/** What somebody can have entered in the record, each with a way to do it. */
const ENTRIES: Readonly<Record<string, (tx: Db, kind: LookedAt, id: number) => Promise<unknown>>> =
  {
    'a text': (tx, kind) => sql(`UPDATE ${ELEMENTS[kind].table} SET ${KINDS[kind][2]} = 'x'`, tx),
    'a status': (tx, kind) => {
      const column = kind === 'massnahmen' ? 'erledigt2' : 'status';
      return sql(`UPDATE ${ELEMENTS[kind].table} SET ${column} = ${column} + 1`, tx);
    },
    'a field': (tx, kind) => sql(`UPDATE ${valuesOf(kind)} SET value = 'x'`, tx),
    'an emptied field': (tx, kind) => sql(`DELETE FROM ${valuesOf(kind)}`, tx),
    'a photo': (tx, kind, lokalid) =>
      insert(tx, 'bilder_protokoll', { tp: KINDS[kind][3], lokalid, fname: 'x.jpg' }),
    // or a message, of a ticket
    'what was typed when the app ended': (tx, kind, record_id) =>
      insert(tx, 'lokal_unfinished', { kind, record_id }),
    'what went up without an answer, and was changed back': async (tx, kind) => {
      const { table } = ELEMENTS[kind];
      await sql(`UPDATE ${table} SET objekt_id = objekt_id + 1`, tx);
      await noteSent(tx, kind, await sql(`SELECT id, online_id FROM ${table}`, tx));
      await sql(`UPDATE ${table} SET objekt_id = objekt_id - 1`, tx);
    },
    'a new one that came back from a backup': async (tx, kind) => {
      await sql(`UPDATE ${ELEMENTS[kind].table} SET online_id = 0`, tx);
      await TestBed.inject(UnguardedRecords).noteRestored(tx);
    },
    'one of the server that a backup has brought back': async (tx) => {
      await sql('DELETE FROM lokal_locks', tx);
      await TestBed.inject(UnguardedRecords).noteRestored(tx);
    },
    'what an older version has taken over': (tx) => sql('DELETE FROM lokal_notes', tx),
  };

it.each(Object.keys(KINDS) as LookedAt[])(
  'nobody is warned of a loss for what he has only looked at, but for each entry of his: %s',
  async (kind) => {
    const { id } = await taken(kind);
    const names = async (found: typeof unsentWork, on: Db = db) =>
      (await found(on)).map(({ name }) => name);
    const name = KINDS[kind][1];
    expect([await names(unsentWork), await names(unchangedStock)]).toEqual([[], [name]]);
    // the next download of the account would delete it
    expect(await checkData(db)).toBe(true);

    const warned: string[] = [];
    for (const [entry, enter] of Object.entries(ENTRIES)) {
      const tried = db.transaction(async (tx) => {
        await enter(tx, kind, id);
        if ((await names(unsentWork, tx)).includes(name)) warned.push(entry);
        throw new Error('taken back');
      });
      await expect(tried).rejects.toThrow('taken back');
    }
    expect(warned).toEqual(Object.keys(ENTRIES));
  },
);

it('warns of a loss where the server may have deleted what is here', async () => {
  const { id } = await taken('stoerungen');
  const rows = await sql('SELECT * FROM vrk_stoerung');
  const [body, results] = [{ sto: rows, spez: [] }, new UploadResults()];
  server.fail('uploadmst', { kind: 'skips', id });
  const cargo = { func: 'uploadmst', body, kind: 'stoerungen', rows, results } as const;
  expect(await TestBed.inject(RecordPost).post(cargo, async () => undefined)).toEqual([]);
  expect(await unsentWork(db)).toMatchObject([{ name: 'STO.malfunctions' }]);
});
