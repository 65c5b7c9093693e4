/*
 * Tests the module menus against the real catalogue, the German texts and a test database. Each
 * test first signs a user in with a comma-separated module list, then either renders a menu and
 * reads its sections as text or asks ModuleService directly. The menus load asynchronously, so the
 * rendering tests wait for content before they compare.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';

import de from '../../../assets/i18n/de.json';
import { environment } from '../../../environments/environment';
import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { MODULE_GROUPS } from '../../services/modules/catalogue';
import { ModuleService } from '../../services/modules/module.service';
import { ToolsService } from '../../services/state/tools.service';
import { ModulesComponent } from './modules.component';
import { ModuleslisteComponent } from './moduleslist.component';

const NO_MODULE = 'Bitten Sie Ihren Administrator darum';

/**
 * Stores the user row before `eingelogt` turns true, so that whoever reacts to the sign-in finds
 * the module list. The testing module has to be configured before the first inject.
 */
async function signIn(user: { username: string; module: string }): Promise<void> {
  TestBed.configureTestingModule({ providers: [provideTranslateService({ lang: 'de' })] });
  await insert(testDatabase(), 'lokal_users', user);
  TestBed.inject(TranslateService).setTranslation('de', de);
  TestBed.inject(ToolsService).eingelogt.set(true);
}

/** One line for each section, as `title: entry, entry`; the open one is marked with a "*". */
function sections(element: HTMLElement): string[] {
  // A section without entries still gives its title, as in `*Prozessmanager: ` with a trailing
  // space.
  return Array.from(element.querySelectorAll('details'), (section) => {
    const text = (name: string) =>
      Array.from(section.querySelectorAll(name), (part) => part.textContent.trim()).join(', ');
    return `${section.open ? '*' : ''}${text('summary')}: ${text('ion-item')}`;
  });
}

/**
 * Retries until the element exists and has text; a missing element gives undefined, which counts
 * as not yet there.
 */
async function shown(element: HTMLElement, selector: string): Promise<void> {
  await vi.waitFor(() => expect(element.querySelector(selector)?.textContent).toBeTruthy());
}

// Entries follow the catalogue, not the user's list: Störungen stands before Ticket though
// `ticket` is named first. In the last case ` mangel` with its leading space and the unknown
// `anlagen` are dropped, and the repeated `anlagenapp` shows once.
it.each([
  ['ticket,anl-stoerung', ['Störungsmanager: Störungen, Ticket']],
  ['anlagenapp,mangel', ['Gebäudemanager: Anlagen', 'Störungsmanager: Mängel']],
  ['anlagenapp, mangel,anlagen,anlagenapp', ['Gebäudemanager: Anlagen']],
])('the home menu lists of "%s" what the catalogue knows', async (module, expected) => {
  await signIn({ username: 'krause', module });
  const { nativeElement } = TestBed.createComponent(ModulesComponent);
  await shown(nativeElement, 'details');
  expect(sections(nativeElement)).toEqual(expected);
});

// Both users get an empty menu; only the user id decides the text. With 7 the module is missing,
// with 0 the account's data are, and then the download button appears.
it.each([
  ['without modules', 7, NO_MODULE],
  ['whose data have not come yet', 0, 'Datenbank herunterladen'],
])('a user %s reads what to do', async (_, id, text) => {
  await signIn({ username: '', module: '' });
  TestBed.inject(ToolsService).userId.set(id);
  const { nativeElement } = TestBed.createComponent(ModulesComponent);
  await vi.waitFor(() => expect(nativeElement.textContent).toContain(text));
});

it('a support account sees every module, while pages go by its own list', async () => {
  environment.supportAccounts = ['helper', ''];
  await signIn({ username: 'helper', module: 'mangel' });
  const { groups, moduls } = await TestBed.inject(ModuleService).getModule();
  const names = groups.flatMap(({ items }) => items.map(({ name }) => name));
  expect(names).toHaveLength(MODULE_GROUPS.flatMap(({ module }) => module).length);
  // A name that still begins with `SERVICES.` would be a key without a German text.
  expect(names.filter((name) => name.startsWith('SERVICES.'))).toEqual([]);
  expect(moduls).toEqual(['mangel']);
  expect(TestBed.inject(ModuleService).module()).toEqual(['mangel']);
});

// The current page is the only entry of its group, so the group stays, open but empty. The inputs
// are set before the first rendering because `ngOnInit` reads `eingelogt` just once.
it('the switcher opens at the current module and leaves it out', async () => {
  await signIn({ username: 'krause', module: 'aktivitaeten,mangel,ticket' });
  const fixture = TestBed.createComponent(ModuleslisteComponent);
  fixture.componentRef.setInput('eingelogt', true);
  fixture.componentRef.setInput('aktuell', 'AktListePage');
  await shown(fixture.nativeElement, 'details');
  expect(sections(fixture.nativeElement)).toEqual([
    'Störungsmanager: Mängel, Ticket',
    '*Prozessmanager: ',
  ]);
});

it('a hint leads only to a module that the user has', async () => {
  await signIn({ username: 'krause', module: 'inventurapp,da_objekte' });
  const modules = TestBed.inject(ModuleService);
  // Awaited first, as `hintTo` answers synchronously and is not given the user's modules.
  await modules.getModule();
  expect(modules.hintTo('da_objekte', 'DA.OBJECTS.nonehere')).toContain('Modul „Objekte“ eines');
  expect(modules.hintTo('lagerverwaltung', 'INVENTORY.stockhint')).toMatch(
    /^Dafür brauchen Sie das Modul „Equipment“/,
  );
});
