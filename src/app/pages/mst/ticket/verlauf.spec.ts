/*
 * Drives the chat history page against a trial server and checks that a typed message ends up in
 * the chat once, even when its request fails on the way. Before each test a fresh server is signed
 * in and the alerts start to be collected in told. open creates the page and waits for its first
 * load; send types a text and calls loadVerlauf, which sends the message and brings the history up
 * to date. A test sets server.fail before the call that is to go wrong, then compares the bubbles,
 * the input field and told.
 */
import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../../../../server/server';
import { signedIn } from '../../../../testing/server';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { Back } from '../../../services/back/back.service';
import { DbService } from '../../../services/db/db.service';
import { DoneMessage } from '../../../services/screen/done-message.service';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { VerlaufPage } from './verlauf.page';

let server: TrialServer;
let told: string[];
let fixture: ComponentFixture<VerlaufPage>;
let page: VerlaufPage;

beforeEach(async () => {
  const dialog = new DialogRef(() => undefined);
  TestBed.configureTestingModule({
    providers: [provideIonicAngular(), { provide: DialogRef, useValue: dialog }],
  });
  server = await signedIn();
  told = [];
  // Keeps the texts instead of showing alerts, so told.length is the number of alerts since the
  // test began.
  vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert').mockImplementation(
    async (text) => void told.push(text),
  );
});
afterEach(() => server.close());

/**
 * The default id is read from the server's rows at the time of the call, so the server has to be
 * running already. Calling it again replaces fixture and page, while server and told go on.
 */
async function open(id = server.rows('vrk_ticket')[0].id): Promise<void> {
  fixture = TestBed.createComponent(VerlaufPage);
  const inputs = { id, typ: 'ticket', userId: 1 };
  // The inputs have to be in place before change detection starts, as the page begins to load with
  // them.
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  fixture.autoDetectChanges();
  page = fixture.componentInstance;
  // the first request of a file takes longer than the usual second on a busy machine
  await vi.waitUntil(() => !page['loading'](), { timeout: 20_000 });
  await fixture.whenStable();
}

/**
 * Takes the text of the last child node, so whatever stands before it in the same paragraph is
 * left out of the comparison.
 */
const bubbles = () =>
  Array.from<HTMLElement>(fixture.nativeElement.querySelectorAll('.chat p')).map((bubble) => ({
    text: bubble.lastChild!.textContent!.trim(),
    own: bubble.classList.contains('from-me'),
  }));
/**
 * Undefined as long as the page shows no such hint.
 */
const shown = () => fixture.nativeElement.querySelector('.empty')?.textContent.trim();

async function send(text: string): Promise<void> {
  page['nachricht'].set(text);
  await page['loadVerlauf']();
  await fixture.whenStable();
}

it('adds a message as it was typed, once for two taps', async () => {
  await open();
  const before = bubbles();
  const text = `<b>50 %</b> & 2+2=4 #7 "ü"?`;
  page['nachricht'].set(text);
  expect(page.dialog.unsaved()).toBe(true);
  // Both calls start before either has its answer, so the second finds the text still in the field
  // and yet must not send it again.
  await Promise.all([page['loadVerlauf'](), page['loadVerlauf']()]);
  await fixture.whenStable();
  expect(bubbles()).toEqual([...before, { text, own: true }]);
  expect([page['nachricht'](), page.dialog.unsaved(), told]).toEqual(['', false, []]);
});

it.each(['cutRequest', 'errorBefore', 'cutReply', 'emptyReply', 'errorAfter'] as const)(
  'keeps a message after %s, and the next try adds it once',
  async (kind) => {
    await open();
    const before = bubbles();
    server.fail('loadVerlauf', { kind });
    await send('Komme um 9');
    // After a failure the text stays in the field, one alert was shown and the chat is unchanged,
    // even for the kinds where the server may have stored the message already.
    expect([page['nachricht'](), told.length, bubbles()]).toEqual(['Komme um 9', 1, before]);
    await send('Komme um 9');
    expect(bubbles()).toEqual([...before, { text: 'Komme um 9', own: true }]);
    // the same once more is another message
    await send('Komme um 9');
    expect(bubbles()).toHaveLength(before.length + 2);
  },
);

it.each([0, 1])(
  'adds a message once, though the history was never there: cut after %i',
  async (after) => {
    // The history fails to load on opening, so the page can't tell a new message from older ones
    // by comparing with what it showed before.
    server.fail('loadVerlauf', { kind: 'errorBefore' });
    await open();
    server.fail('loadVerlauf', { kind: 'cutReply', after });
    await send('Komme um 9');
    expect(page['nachricht']()).toBe('Komme um 9');
    await send('Komme um 9');
    // Counts by text, since there is no earlier list of bubbles to compare with.
    expect(bubbles().filter(({ text }) => text === 'Komme um 9')).toHaveLength(1);
  },
);

// The last value is how many messages reached the server although the page got no good answer. It
// decides the notice, the content of the field and the number of bubbles expected after the
// restart.
it.each([
  ['has it', 'noReply', 1],
  ['never got it', 'cutRequest', 0],
] as const)(
  'a message on its way when the app was ended is there once more, and goes up once: the server %s',
  async (_, kind, arrived) => {
    const db = TestBed.inject(DbService);
    const sql = (text: string) => db.query({ sql: text, parameters: [] });
    await open();
    const before = bubbles().length;
    server.fail('loadVerlauf', { kind });
    const { dialog } = page;
    TestBed.inject(Back).add({ unsaved: () => dialog.unsaved(), form: dialog.form });
    const calls = () => server.calls.filter(({ call }) => call === 'loadVerlauf').length;
    const asked = calls();
    // Not awaited, because the page is to be destroyed while the message is under way. The wait
    // for one more call makes sure that the request has really gone out.
    void send('Komme um 9');
    await vi.waitUntil(() => calls() > asked, { timeout: 5000 });
    // by another run
    await sql('UPDATE lokal_unfinished SET hidden_at = 1');
    fixture.destroy();

    await open();
    const says = arrived ? /schon gespeichert/ : /noch nicht gespeichert/;
    await vi.waitFor(() => expect(TestBed.inject(DoneMessage).text()).toMatch(says));
    expect(page['nachricht']()).toBe(arrived ? '' : 'Komme um 9');
    expect(bubbles()).toHaveLength(before + arrived);
    // With arrived at 1 the field is empty and this call adds nothing; with 0 it sends the
    // restored text. Both ways end at before + 1.
    await page['loadVerlauf']();
    await fixture.whenStable();
    expect([page['nachricht'](), bubbles().length]).toEqual(['', before + 1]);
    // The record of the unfinished message may go a little after the page is done, hence the
    // repeated query.
    await vi.waitFor(async () => {
      expect((await sql('SELECT * FROM lokal_unfinished')).rows).toEqual([]);
    });
  },
);

it('waits no longer than the server needs, also for no answer and for no history', async () => {
  server.fail('loadVerlauf', { kind: 'errorBefore' });
  await open();
  expect([shown(), told.length]).toEqual([expect.stringMatching(/^Der Verlauf ist nicht/), 1]);
  // An id without messages is an answer, not a failure: the hint changes, but told stays at the
  // one alert of the first opening.
  await open(999);
  expect([shown(), told.length]).toEqual(['kein Verlauf', 1]);
});
