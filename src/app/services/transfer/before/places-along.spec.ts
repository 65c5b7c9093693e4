import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import { colleague } from '../../../../../e2e/colleague';
import type { TrialServer } from '../../../../../server/server';
import { answering } from '../../../../testing/answers';
import { downloadPlaces, firstInstallation } from '../../../../testing/downloaded';
import { A, B } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { listening } from '../../../../testing/told';
import { QuickCheckUpload } from '../../../pages/qc/transfer/quick-check-upload.service';
import { DbService } from '../../db/db.service';
import type { Row } from '../../db/schema';
import { addNotes } from '../../elements/notes';
import { CheckOut } from '../../places/collection/check-out.service';
import { ObjectUpload } from '../../places/collection/object-upload.service';
import { ChangeMarks } from '../../places/register/change-marks.service';
import { RecordUpload } from '../../places/register/record-upload.service';
import { OverlaysService } from '../../screen/overlays.service';
import { Server } from '../../server/call';

let server: TrialServer;
let db: DbService;
let call: Awaited<ReturnType<typeof colleague>>;
let [asked, told]: string[][] = [];
let plant: ReturnType<typeof firstInstallation>;
let room: Row<'vrk_raumbuch'>;

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  call = await colleague(server);
  [asked, told] = [[], listening()];
  vi.spyOn(TestBed.inject(OverlaysService), 'confirm').mockResolvedValue(true);
  answering(() => 'hier lassen', asked);
  await downloadPlaces(server, db);
  plant = firstInstallation(server);
  const rooms = server.rows('vrk_raumbuch');
  const { objekt_id } = plant.anlage;
  room = rooms.find((each) => each.geschoss > 0 && each.objekt_id === objekt_id)!;
});
afterEach(() => server.close());

const sql = async (text: string) =>
  (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;
const names = (table: 'vrk_raumbuch' | 'vrk_raumbuch_gebaeude' | 'vrk_anlagen_teile') =>
  server.rows(table).map(({ bezeichnung }) => bezeichnung);
const there = (id: number) => server.rows('vrk_raumbuch').find((each) => each.id === id)!;

/** A check of the room, with a fault on a component. */
async function insertCheck(raum_id: number, teil_id: number): Promise<void> {
  const { objekt_id } = room;
  const lists = { cat_first: '[]', quest_first: '{}', stufen: '[]', objekt: '' };
  const check = { objekt_id, typ: 'raum', user_id: 1, ...lists, bezeichnung: 'Rundgang' };
  await insert(db, 'vrk_raumbuch_quickcheck', { ...check, id: A });
  const detail = { quickcheck_id: A, objekt_id, raum_id, quest_hide: '[]', cat_last: '[]' };
  await insert(db, 'vrk_raumbuch_quickcheck_detail', { ...detail, id: A });
  const fault = server.rows('vrk_stoerung')[0];
  const found = { id: A, online_id: 0, ref_id: A, beschreibung: 'Tropft', objekt_id, teil_id };
  await insert(db, 'vrk_stoerung', { ...fault, ...found, raum_id });
}

/** Completes when the server has it all. */
async function sendCheck(): Promise<void> {
  await TestBed.inject(QuickCheckUpload).upload([A]);
  expect(told).toEqual(['1 Eintrag ist hochgeladen.']);
  expect(await sql('SELECT id FROM vrk_raumbuch_quickcheck')).toEqual([]);
}

describe('a room and an installation from their registers', () => {
  const both = () =>
    [
      ['raeume', room.id],
      ['anlagen', plant.anlage.id],
    ] as const;

  /** Both were changed here, and the installation has got a component. */
  beforeEach(async () => {
    const marks = TestBed.inject(ChangeMarks);
    const changes = [
      `UPDATE vrk_raumbuch SET bezeichnung = 'Meins' WHERE id = ${room.id}`,
      `UPDATE vrk_anlagen SET bemerkung = 'Meine' WHERE id = ${plant.anlage.id}`,
    ];
    for (const [i, [kind, id]] of both().entries())
      await marks.mark(kind, id, true, [{ sql: changes[i], parameters: [] }]);
    const part = { ...plant.teile[0], id: A, online_id: 0, bezeichnung: 'Neu' };
    await insert(db, 'vrk_anlagen_teile', part);
    await insertCheck(room.id, A);
    await marks.lock();
  });

  /** As the user's other device does after an upload. */
  const release = async () => {
    for (const [typ, id] of both()) {
      const options = { body: { data1: [id] }, accepts: 'empty' } as const;
      await TestBed.inject(Server).call('setAppNull', { typ }, options);
    }
  };
  const colleagueDoes = async (func: 'blockMstIds' | 'setAppNull') => {
    for (const [typ, id] of both()) await call(func, { data1: [id] }, `&typ=${typ}`);
  };
  const changeThere = async () => {
    await call('daUpload', { raume: [{ ...room, online_id: room.id, bezeichnung: 'Seins' }] });
    await call('daUpload', {
      anlagen: [{ ...plant.anlage, online_id: plant.anlage.id, bemerkung: 'Seine' }],
    });
  };

  it.each([
    ['others have changed', async () => {}],
    [
      'no answer tells of',
      async () => {
        server.fail('loadRaeumeData', { kind: 'errorBefore' });
        server.fail('loadAnlageData', { kind: 'errorBefore' });
      },
    ],
    ['a colleague has', () => colleagueDoes('blockMstIds')],
  ])('stay without a word when a check goes up, if %s them', async (_, hinder) => {
    await release();
    await changeThere();
    await hinder();
    await sendCheck();
    expect([asked, there(room.id).bezeichnung]).toEqual([[], 'Seins']);
    const { id, bemerkung } = server.rows('vrk_anlagen').find(({ id }) => id === plant.anlage.id)!;
    const parts = server
      .rows('vrk_anlagen_teile')
      .filter(({ bezeichnung }) => bezeichnung === 'Neu');
    expect([bemerkung, parts]).toMatchObject(['Seine', [{ anlage_id: id }]]);
    expect(server.rows('vrk_stoerung').at(-1)!.teil_id).toBe(parts[0].id);

    // their own lists ask
    await colleagueDoes('setAppNull');
    await TestBed.inject(RecordUpload).upload('raeume', [room.id]);
    await TestBed.inject(RecordUpload).upload('anlagen', [id]);
    expect(asked).toEqual([
      expect.stringContaining('(hier Meins, dort Seins)'),
      expect.stringContaining('(hier Meine, dort Seine)'),
    ]);
    const marked = `SELECT id FROM vrk_raumbuch WHERE in_bearbeitung = 1
      UNION ALL SELECT id FROM vrk_anlagen WHERE in_bearbeitung = 1`;
    expect(await sql(marked)).toEqual([{ id: room.id }, { id }]);
  });
});

describe('in an object that is out', () => {
  /** Building and floor have other names on both sides, and the floor has got a room. */
  beforeEach(async () => {
    const object = server.rows('vrk_objekte').find(({ id }) => id === room.objekt_id)!;
    expect(await TestBed.inject(CheckOut).checkOut([object])).toBe(true);
    const building = server.rows('vrk_raumbuch_gebaeude').find(({ id }) => id === room.gebaeude)!;
    await sql(
      `UPDATE vrk_raumbuch_gebaeude SET bezeichnung = 'Mein Bau' WHERE id = ${building.id}`,
    );
    await sql(`UPDATE vrk_raumbuch SET bezeichnung = 'Meine Etage' WHERE id = ${room.geschoss}`);
    await call('daUpload', {
      gebaeude: [{ ...building, online_id: building.id, bezeichnung: 'Sein Bau' }],
    });
    const floor = there(room.geschoss);
    await call('daUpload', {
      raume: [{ ...floor, online_id: floor.id, bezeichnung: 'Seine Etage' }],
    });
    await insert(db, 'vrk_raumbuch', { ...room, id: B, online_id: 0, bezeichnung: 'Neuer Raum' });
    await insertCheck(B, plant.teile[0].id);
  });

  it('known places stay until it goes up itself, and new ones in them go along', async () => {
    await sendCheck();
    expect(asked).toEqual([]);
    expect(names('vrk_raumbuch_gebaeude')).toContain('Sein Bau');
    expect(names('vrk_raumbuch')).toEqual(expect.arrayContaining(['Seine Etage', 'Neuer Raum']));

    await TestBed.inject(ObjectUpload).upload(room.objekt_id);
    const both = /hier Mein Bau, dort Sein Bau.*hier Meine Etage, dort Seine Etage/;
    expect(asked).toEqual([expect.stringMatching(both)]);
  });

  it('only the object itself is asked about', async () => {
    await db.query(addNotes('notLocked', 'objekte', [room.objekt_id]));
    answering(() => 'trotzdem hochladen', asked);
    await sendCheck();
    expect(asked).toEqual([expect.stringMatching(/Stand: Objekt [^,]+$/)]);
    expect(names('vrk_raumbuch')).toEqual(expect.arrayContaining(['Seine Etage', 'Neuer Raum']));
  });
});
