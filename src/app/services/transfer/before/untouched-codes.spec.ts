/*
 * Checks when a code entered here gives way silently to the one a colleague has brought, and when
 * the user has to decide. `place()` sets the code on the server, downloads it as the state both
 * sides start from, and returns what a test needs to change the place here and there and to upload
 * it. Each test changes the device first, then the server, and uploads last. It then looks at the
 * questions in `asked` and, in some cases, at the code that the server ends up with.
 */
import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import { colleague } from '../../../../../e2e/colleague';
import type { TrialServer } from '../../../../../server/server';
import { answering } from '../../../../testing/answers';
import { downloadPlaces, firstInstallation } from '../../../../testing/downloaded';
import { TestPrinter } from '../../../../testing/printer';
import { insert } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { listening } from '../../../../testing/told';
import { Store } from '../../../platform/store';
import { setCode } from '../../codes/stored-codes';
import { DbService } from '../../db/db.service';
import type { BatchElement } from '../../db/statements';
import { PLACES } from '../../elements/kinds';
import { LabelPrinter } from '../../labels/label-printer.service';
import { ChangeMarks } from '../../places/register/change-marks.service';
import { RecordUpload } from '../../places/register/record-upload.service';
import { OverlaysService } from '../../screen/overlays.service';
import { SharedService } from '../../state/shared.service';
import { ToolsService } from '../../state/tools.service';

/**
 * The keys are the kinds as the app names them, the values the lists in which `daUpload` takes
 * their rows.
 */
const LISTS = { raeume: 'raume', anlagen: 'anlagen', teile: 'bauteile' } as const;
type Kind = keyof typeof LISTS;

/** By the form here, and on a colleague's label. */
const [MADE_UP, LABEL] = ['11798984599', '31798984600'];

let server: TrialServer;
let db: DbService;
let call: Awaited<ReturnType<typeof colleague>>;
let asked: string[];

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular(), LabelPrinter] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  call = await colleague(server);
  // MADE_UP begins with this id. The same digits behind 11 instead of 1 have to count as another
  // user's code, which one of the cases below relies on.
  TestBed.inject(ToolsService).userId.set(1);
  vi.spyOn(TestBed.inject(OverlaysService), 'confirm').mockResolvedValue(true);
  asked = answering();
  listening();
});
afterEach(() => server.close());

/** A place on the device, whose code was this one when it came there. */
async function place(kind: Kind, before = '') {
  const { anlage, teile } = firstInstallation(server);
  const room = server.rows('vrk_raumbuch').find(({ geschoss }) => geschoss > 0)!;
  const { id } = { raeume: room, anlagen: anlage, teile: teile[0] }[kind];
  const { table } = PLACES[kind];
  const there = () => server.rows(table).find((row) => row.id === id)!;
  // Sends the server's current row with the entries laid over it, so that fields not named keep
  // their values and can't raise questions of their own.
  const changeThere = (entries: object) =>
    call('daUpload', { [LISTS[kind]]: [{ ...there(), online_id: id, ...entries }] });
  // Has to come before the download: only then is `before` the code that the device got with the
  // place.
  await changeThere({ barcode: before, printed: 0 });
  await downloadPlaces(server, db);
  return {
    id,
    there,
    changeThere,
    // The statements go through the mark, so that the place counts as changed here. `save()`
    // merely builds such a statement and runs nothing.
    change: (...changes: BatchElement[]) =>
      TestBed.inject(ChangeMarks).mark(kind, id, true, changes),
    /** As forms do it. */
    save: (barcode: string) => ({
      sql: `UPDATE ${table} SET barcode = ? WHERE id = ?`,
      parameters: [barcode, id],
    }),
    async upload() {
      // A component has no upload of its own here: it goes up with its installation, so the id
      // changes along with the register.
      const [register, record] = kind === 'teile' ? ['anlagen', anlage.id] : [kind, id];
      await TestBed.inject(RecordUpload).upload(register as 'anlagen', [record as number]);
    },
  };
}

// The columns are the kind, the code before, what the colleague changes besides the code, and the
// questions expected. The text "undefined" counts as no code, just like an empty one. In the last
// case the question names the category alone, and the label's code still wins.
it.each([
  ['raeume', '', {}, []],
  ['anlagen', '', { printed: 1 }, []],
  ['teile', 'undefined', {}, []],
  // about that there is something to ask
  ['raeume', '', { tech_id: 9999 }, [expect.stringMatching(/\): Kategorie$/)]],
] as const)(
  "a code that the form has made up gives way to the one on a colleague's label: %s, '%s' before, %o",
  async (kind, before, theirs, questions) => {
    const { there, changeThere, change, save, upload } = await place(kind, before);
    await change(save(MADE_UP));
    await changeThere({ barcode: LABEL, ...theirs });
    await upload();
    expect([there().barcode, asked]).toEqual([LABEL, questions]);
  },
);

it('does so also when its first upload had no answer', async () => {
  const { there, changeThere, change, save, upload } = await place('raeume');
  await change(save(MADE_UP));
  // `changeThere()` uses `daUpload` too, so the failure has to be used up by the user's upload
  // before the colleague's call.
  server.fail('daUpload', { kind: 'cutRequest' });
  await upload();
  await changeThere({ barcode: LABEL });
  await upload();
  expect([there().barcode, asked]).toEqual([LABEL, []]);
});

// Each case breaks one condition for giving way. In the last, for example, R-1 was there before,
// so MADE_UP replaces a real code instead of filling an empty field. The optional function adds
// statements that go into the same mark as the code.
it.each<[string, Kind, string, string, ((id: number) => BatchElement[])?]>([
  ['was scanned', 'raeume', '', 'EAN 4001234567890'],
  ['is that of a user whose id begins alike', 'raeume', '', '111798984599'],
  [
    'was scanned from a label that this user has printed elsewhere',
    'anlagen',
    '',
    MADE_UP,
    (id) => setCode('anlagen', { id, barcode: MADE_UP }),
  ],
  [
    'is on a label by now',
    'anlagen',
    '',
    MADE_UP,
    (id) => [{ sql: 'UPDATE vrk_anlagen SET printed = 1 WHERE id = ?', parameters: [id] }],
  ],
  ['takes the place of another one', 'raeume', 'R-1', MADE_UP],
])('asks about a code that %s', async (_, kind, before, code, more = () => []) => {
  const { id, there, changeThere, change, save, upload } = await place(kind, before);
  await change(save(code), ...more(id));
  await changeThere({ barcode: LABEL });
  await upload();
  expect(asked).toEqual([expect.stringContaining(`(hier ${code}, dort ${LABEL})`)]);
  // The question was answered in favour of the device, so the user's code replaces the label's on
  // the server.
  expect(there().barcode).toBe(code);
});

it('asks about the code of a room where its label may have been printed', async () => {
  // A stored printer name is what `#bring` passes on as `prints`. Without it, the same steps let
  // the made-up code of a room give way unasked.
  await TestBed.inject(Store).set('printername', 'Drucker');
  const { changeThere, change, save, upload } = await place('raeume');
  await change(save(MADE_UP));
  await changeThere({ barcode: LABEL });
  await upload();
  expect(asked).toEqual([expect.stringContaining(`(hier ${MADE_UP}, dort ${LABEL})`)]);
});

it('asks about a code on a label that its printer has not confirmed', async () => {
  const { id, changeThere, change, save, upload } = await place('anlagen');
  await change(save(MADE_UP));
  const printer = new TestPrinter();
  TestBed.inject(SharedService).druckername.set(printer.name);
  await insert(db, 'vrk_druckerkonf', { aktiv: 1, zplcode: '^XA#2#^XZ' });
  printer.quick = false;
  // Not awaited, as the printer holds back its confirmation. Waiting for the received label
  // instead makes sure that it is out, yet unconfirmed, when the colleague's code arrives.
  void TestBed.inject(LabelPrinter).printRecord('anlagen', { id, barcode: MADE_UP });
  await vi.waitFor(() => expect(printer.received).toHaveLength(1));
  await changeThere({ barcode: LABEL });
  await upload();
  expect(asked).toEqual([expect.stringContaining(`(hier ${MADE_UP}, dort ${LABEL})`)]);
});
