/*
 * Runs the document dialog against a trial server, with the file opener and the alerts replaced by
 * spies. `closed` and `told` record how the dialog reacts, and both are reset before each test.
 */
import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../../../../server/server';
import { signedIn } from '../../../../testing/server';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { FileOpener } from '../../../platform/file-opener';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { DocviewerPage } from './docviewer.page';

let server: TrialServer;
let closed: boolean;
let told: string[];

beforeEach(async () => {
  [closed, told] = [false, []];
  const dialog = { provide: DialogRef, useValue: new DialogRef(() => (closed = true)) };
  // Has to come before the first inject, after which TestBed takes no more providers.
  TestBed.configureTestingModule({ providers: [dialog, provideIonicAngular()] });
  server = await signedIn();
  const overlays = TestBed.inject(OverlaysService);
  vi.spyOn(overlays, 'presentAlert').mockImplementation(async (text) => void told.push(text));
});
afterEach(() => server.close());

/**
 * Sets the required inputs before the first change detection, which starts `ngOnInit`, then waits
 * until the dialog has closed or shows a file or a heading.
 */
async function open(dataid: number): Promise<HTMLElement> {
  const fixture = TestBed.createComponent(DocviewerPage);
  const inputs = { dataid, typ: 'gebaeude', extension: 'pdf' };
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  fixture.autoDetectChanges();
  const page = fixture.nativeElement as HTMLElement;
  await vi.waitFor(
    () => expect(closed || page.querySelector('server-file, h2')).toBeTruthy(),
    5000,
  );
  return page;
}

it('opens a document with the type that the server sends, whatever its name says', async () => {
  const opened = vi.spyOn(TestBed.inject(FileOpener), 'open').mockResolvedValue();
  const buttons = [...(await open(1)).querySelectorAll('button')];
  const tap = async (name: string) => {
    // Forgets the call of an earlier tap, which would otherwise end the wait below at once.
    opened.mockClear();
    await vi.waitFor(() => expect(buttons.some(({ disabled }) => disabled)).toBe(false));
    buttons.find(({ textContent }) => textContent.includes(name))!.click();
    await vi.waitFor(() => expect(opened).toHaveBeenCalled());
    return opened.mock.lastCall;
  };
  expect(await tap('Feuerwehrplan')).toEqual(['Tarvo/Feuerwehrplan.pdf', 'application/pdf']);
  // The name still gets the ending .pdf, but the opener is handed the type text/html.
  const [path, type] = (await tap('Hausordnung'))!;
  expect([path, type]).toEqual(['Tarvo/Hausordnung.pdf', expect.stringContaining('text/html')]);
});

it('says that there is no document only when the server does', async () => {
  expect((await open(2)).querySelector('h2')?.textContent).toBe('keine Datei vorhanden');
  // A reply without content reads as "no documents": the dialog stays open and no alert appears.
  server.fail('getDocuments', { kind: 'emptyReply' });
  expect((await open(1)).querySelector('h2')?.textContent).toBe('keine Datei vorhanden');
  expect([closed, told]).toEqual([false, []]);
  // Comes last because `closed` stays true from here on, and `open` would no longer wait for the
  // page.
  server.fail('getDocuments', { kind: 'errorBefore' });
  await open(1);
  expect([closed, told]).toEqual([true, [expect.stringMatching(/^Fehler beim Download: /)]]);
});
