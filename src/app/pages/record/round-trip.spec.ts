import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../../../server/server';
import { downloadPlaces } from '../../../testing/downloaded';
import { A } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { signedIn } from '../../../testing/server';
import { wanted } from '../../../testing/wanted';
import { DbService } from '../../services/db/db.service';
import { type TableName, TABLES } from '../../services/db/schema';
import type { ModuleKind } from '../../services/elements/kinds';
import { fetchEquipment } from '../../services/equipment/equipment-delivery';
import { fetchMeters } from '../../services/meters/meter-delivery';
import { DEFECT, FAULT, MEASURE, TICKET } from '../../services/records/defects';
import { EQUIPMENT, METER } from '../../services/records/equipment';
import { OverlaysService } from '../../services/screen/overlays.service';
import { Server } from '../../services/server/call';
import { DownloadRoad } from '../../services/transfer/download/download-road.service';
import { mglDownload } from '../mst/mgl/mgl-download';
import { mnDownload } from '../mst/mn/mn-download';
import { stoDownload } from '../mst/sto/sto-download';
import { ticketDownload } from '../mst/ticket/ticket-download';
import { KindUpload } from './kind-upload.service';

const found = (kind: () => Pick<ReturnType<typeof mnDownload>, 'fetch'>) => (id: number) =>
  TestBed.runInInjectionContext(kind).fetch([[id], []], [], async () => []);

/** `own` is what the server says itself, or never hears of. */
const KINDS = {
  stoerungen: { table: 'vrk_stoerung', lock: 'sto', columns: FAULT, own: 'ref_id' },
  mangel: { table: 'vrk_mangel', lock: 'mgl', columns: DEFECT, own: 'change' },
  ticket: { table: 'vrk_ticket', lock: 'ticket', columns: TICKET, own: 'ref_id ersteller' },
  massnahmen: { table: 'vrk_massnahmen', lock: 'mn', columns: MEASURE, own: 'kommentar' },
  equipment: {
    table: 'vrk_equipment',
    lock: 'eq',
    columns: EQUIPMENT,
    own: 'erstellt_von erstellt_am zeitstempel geschoss',
  },
  energie: { table: 'vrk_energie', lock: 'energie', columns: METER, own: '' },
} as const satisfies Record<ModuleKind, object>;

const FETCH = {
  stoerungen: found(stoDownload as never),
  mangel: found(mglDownload as never),
  ticket: found(ticketDownload as never),
  massnahmen: found(mnDownload),
  equipment: (id: number) => fetchEquipment(TestBed.inject(Server), [id]),
  energie: (id: number) => fetchMeters(TestBed.inject(Server), [id]),
};

let server: TrialServer;
let db: DbService;
beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  vi.spyOn(TestBed.inject(OverlaysService), 'confirm').mockResolvedValue(true);
  await downloadPlaces(server, db);
});
afterEach(() => server.close());

/** Something else in each column, as its type wants it. */
function entered(table: TableName, names: readonly string[]): Record<string, unknown> {
  const columns: Record<string, { sql: string }> = TABLES[table].columns;
  const values = names.map((name, i) => {
    const { sql } = columns[name];
    if (sql.startsWith('DATETIME')) return [name, `2027-01-${10 + (i % 20)} 08:30:15`];
    if (sql.startsWith('DATE')) return [name, `2027-02-${10 + (i % 18)}`];
    return [name, sql.startsWith('INTEGER') ? i + 2 : `"${name}" <b>'x'</b> 😀\n1.234,5 & %20 \\`];
  });
  return Object.fromEntries(values);
}

it.each(Object.keys(KINDS) as (keyof typeof KINDS)[])(
  'all that was entered comes back from the server: %s',
  async (kind) => {
    const { table, lock, columns, own } = KINDS[kind];
    const room = server.rows('vrk_raumbuch').find(({ geschoss }) => geschoss)!;
    const { id: kat, ref: katmain } = server.rows('vrk_categories').find(({ ref }) => ref)!;
    const none = { anlage_id: 0, teil_id: 0, gebaeude_id: 0, geb_id: 0, aid: 0, bewertung_id: 0 };
    const ofChecks = { quest_id: 0, akt_id: 0, qc_id: 0, qs_id: 0, zb_id: 0 };
    const place = { objekt_id: room.objekt_id, raum_id: room.id };
    const codes = { kat, katmain, mn_art: 'Standart', st_melder2_id: '5' };
    const given = { ...none, ...ofChecks, ...place, ...codes };
    const names = columns.written.filter((name) => !own.split(' ').includes(name));
    const row = { ...entered(table, columns.written), ...given };
    const fitting = Object.entries(row).filter(([name]) => name in TABLES[table].columns);
    await insert(db, table, { ...Object.fromEntries(fitting), id: A });
    const stored = { sql: `SELECT ${names.join()} FROM ${table}`, parameters: [] };
    const { rows: before } = await db.query(stored);

    await TestBed.inject(KindUpload).upload(kind, [A]);
    expect((await db.query(stored)).rows).toEqual([]);
    const { id } = server.rows(table).at(-1)!;
    await TestBed.inject(DownloadRoad).take(lock, wanted([id]), () => FETCH[kind](id));
    expect((await db.query(stored)).rows).toEqual(before);
  },
);
