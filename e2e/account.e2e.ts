import { addRows, agree, goBack, runSql, signedIn, signIn, stored, uploaded } from './device';
import { openedBy } from './hardware';
import { expect, test } from './setup';

test('a newcomer gets from the first start to the modules through the demo', async ({ page }) => {
  await page.getByText('tragen Sie Ihre Benutzerdaten in den Einstellungen ein.').waitFor();
  await page.getByRole('tab', { name: 'Einstellungen' }).click();
  await page.getByText('Demomodus ist inaktiv').click();
  await page.evaluate(() => {
    const overlay = document.querySelector('app-wait-overlay')!;
    const texts = new Set<string>();
    new MutationObserver(() => texts.add(overlay.textContent!.trim())).observe(overlay, {
      childList: true,
      characterData: true,
      subtree: true,
    });
    Object.assign(globalThis, { texts });
  });
  await page.getByRole('button', { name: 'übernehmen' }).click();
  await page.getByText('7. Kontakt').waitFor();
  await page.getByRole('button', { name: "los geht's!" }).click();
  const texts = await page.evaluate(() => [...(globalThis as never as { texts: string[] }).texts]);
  expect(texts).toContainEqual(expect.stringMatching(/^Update \d+ \(.+\) von 31 Tabellen$/));

  await page.getByRole('tab', { name: 'Startseite' }).click();
  await page.getByText('Gebäudemanager').click();
  await page.getByText('Anlagen', { exact: true }).first().waitFor();

  // the statement greets once
  await page.reload();
  await page.getByText('Gebäudemanager').waitFor();
  await page.getByRole('tab', { name: 'Einstellungen' }).click();
  await page.getByText('Datenbank herunterladen').click();
  await page.getByRole('button', { name: 'nein' }).click();
  await page.locator('app-wait-overlay .box').waitFor({ state: 'detached' });
  expect(await page.getByText('Datenschutzerklärung').count()).toBe(0);
});

test('a wrong entry is told and changes nothing', async ({ page, server }) => {
  await signIn(page, 'falsch');
  await agree(page, 'Passwort');
  await page.getByLabel('Server URL').fill('http://example.org');
  await page.getByRole('button', { name: 'übernehmen' }).click();
  await agree(page, 'Die Server URL ist nicht gültig!');
  server.fail('anmeldung', { kind: 'loginPage' });
  await signIn(page);
  await agree(page, 'Verlangt das WLAN eine Anmeldung?');
  expect(await page.getByText('App Version:').count()).toBe(0);

  // keyboards add a blank to a word that they complete
  await page.getByLabel(/^Benutzer$/).fill('krause ');
  await page.getByRole('button', { name: 'übernehmen' }).click();
  await page.getByRole('button', { name: "los geht's!" }).waitFor();
});

test('a server that does not allow the app is told from a dead line', async ({ page }) => {
  await page.getByRole('tab', { name: 'Einstellungen' }).click();
  await page.getByLabel('Server URL').fill('https://192.0.2.1');
  await page.getByLabel(/^Benutzer$/).fill('krause');
  await page.getByLabel('Passwort', { exact: true }).fill('werkstatt');
  const elsewhere = 'https://192.0.2.1/**';
  await page.route(elsewhere, (route) => route.abort('connectionrefused'));
  await page.getByRole('button', { name: 'übernehmen' }).click();
  await agree(page, 'Der Server ist nicht erreichbar');
  const headers = { 'Access-Control-Allow-Origin': 'https://others.example' };
  await page.route(elsewhere, (route) => route.fulfill({ json: { verified: 'ok' }, headers }));
  await page.getByRole('button', { name: 'übernehmen' }).click();
  await agree(page, `die Herkunft ${new URL(page.url()).origin} zuzulassen`);
});

test('the password is renewed, and a lost login asks for it', async ({ page, server }) => {
  await signedIn(page);
  for (const [password, answer] of [
    ['', 'Sie müssen ein Passwort eingeben!'],
    ['falsch', 'Das eingegebene Passwort ist nicht korrekt!'],
    ['werkstatt', 'Das Passwort wurde gespeichert'],
    ['falsch', 'Das eingegebene Passwort ist nicht korrekt!'],
  ]) {
    await page.getByLabel('Passwort ändern').click();
    await page.locator('ion-alert input').fill(password);
    await page.getByRole('button', { name: 'aktualisieren' }).click();
    await agree(page, answer);
  }

  // the refusal took the login away
  const prompt = page.locator('ion-alert', { hasText: 'Bitte geben Sie Ihr Passwort ein' });
  const answer = async (password: string) => {
    await prompt.locator('input').fill(password);
    await prompt.getByRole('button', { name: 'speichern' }).click();
    await prompt.waitFor({ state: 'detached' });
  };
  const enter = async () => {
    await page.getByRole('tab', { name: 'Startseite' }).click();
    await page.getByRole('tab', { name: 'Einstellungen' }).click();
    await prompt.waitFor();
  };
  await enter();
  server.fail('anmeldung', { kind: 'errorBefore' });
  await answer('werkstatt');
  await agree(page, 'Interner Fehler');
  await enter();
  await prompt.locator('input').fill('falsch');
  await prompt.getByRole('button', { name: 'speichern' }).click();
  await prompt.getByText('Das eingegebene Passwort ist nicht korrekt!').waitFor();
  // whoever doesn't know it isn't held here
  await prompt.getByRole('button', { name: 'abbrechen' }).click();
  await prompt.waitFor({ state: 'detached' });
  await enter();
  await answer('werkstatt');
  await page.getByRole('tab', { name: 'Startseite' }).click();
  await page.getByRole('tab', { name: 'Einstellungen' }).click();
  await page.getByText('App Version:').waitFor();
  expect(await prompt.count()).toBe(0);
});

test('a login that has run out is renewed where it was missed', async ({ page, server }) => {
  await signedIn(page);
  const download = async () => {
    await page.getByText('Datenbank herunterladen').click();
    await page.getByRole('button', { name: 'nein' }).click();
  };
  const prompt = page.locator('ion-alert', { hasText: 'Bitte geben Sie Ihr Passwort ein' });
  server.fail('testConnection', { kind: 'unknownToken' });
  await download();
  await agree(page, 'Öffnen Sie die Einstellungen, um sich neu anzumelden.');
  await prompt.getByRole('button', { name: 'abbrechen' }).click();
  await prompt.waitFor({ state: 'detached' });

  await page.getByRole('tab', { name: 'Startseite' }).click();
  await page.getByRole('tab', { name: 'Einstellungen' }).click();
  await prompt.locator('input').fill('werkstatt');
  await prompt.getByRole('button', { name: 'speichern' }).click();
  await prompt.waitFor({ state: 'detached' });
  await download();
  await page.locator('app-wait-overlay .box').waitFor();
  await page.locator('app-wait-overlay .box').waitFor({ state: 'detached' });
  expect(await page.locator('ion-alert').count()).toBe(0);
});

test('the device keeps its settings @phones', async ({ page }) => {
  await signedIn(page);
  await page.getByRole('slider', { name: 'Bildauflösung' }).press('ArrowLeft');
  await page.getByText('90%').waitFor();
  await page.getByText('Vorgänge im Hintergrund').click();
  await page.getByText('Drucker auswählen').click();
  await page.getByText('Etikett 62 × 29 mm').click();
  await page.getByRole('button', { name: 'OK' }).click();
  await page.locator('ion-modal').waitFor({ state: 'detached' });
  expect(await stored(page, 'printername')).not.toBe('');
  await page.getByText('Sprache').click();
  await page.getByText('English').click();
  await page.getByText('Demo mode is off').waitFor();

  // the new layouts are the same, and the chosen one is chosen again
  await page.getByText('Download database').click();
  await page.getByRole('button', { name: 'no' }).click();
  await page.locator('app-wait-overlay .box').waitFor({ state: 'detached' });
  await page.reload();
  await page.getByText('Demo mode is off').waitFor();
  await page.getByText('Etikett 62 × 29 mm').waitFor();
  await page.getByText('90%').waitFor();
  expect(await stored(page, 'usebg')).toBe('0');
  await page.getByText('Repair indexes').click();
});

test('support finds its functions', async ({ page }) => {
  await signedIn(page);
  await page.getByText('Debugmodus ist nicht aktiv').click();
  await page.getByText('Debugmodus ist aktiv').waitFor();
  const testPage = await page.context().newPage();
  await testPage.goto(await openedBy(page.getByText('Test Browser')));
  await testPage.getByText('Signed in as krause').waitFor();
  await testPage.close();

  await page.getByText('Downgrade Version').click();
  await page.getByText('App Version: 0.0.0').waitFor();
  await page.getByText('Es gibt eine neue Version von der App.').waitFor();
  await page.getByRole('tab', { name: 'Startseite' }).click();
  await page.getByText('Achtung, die App wurde aktualisiert!').waitFor();
  await page.getByRole('tab', { name: 'Einstellungen' }).click();
  await page.getByText('Datenbank herunterladen').click();
  await page.getByRole('button', { name: 'nein' }).click();
  await page.getByText('App Version: 1.0.0').waitFor();
  await page.getByText('Es gibt eine neue Version von der App.').waitFor({ state: 'detached' });
});

test('an earlier account is a tap away, until it is deleted', async ({ page }) => {
  await signedIn(page);
  await page.getByText('Demomodus ist inaktiv').click();
  await page.getByRole('button', { name: 'übernehmen' }).click();
  await page.getByRole('button', { name: "los geht's!" }).click();
  const history = page.locator('app-cuser');
  await page.getByLabel('Verbindung austauschen').click();
  await history.getByText('krause').click();
  await page.getByText('Demomodus ist inaktiv').waitFor();
  expect(await page.getByLabel('Server URL').inputValue()).toBe('http://localhost:4200');

  await page.getByLabel('Verbindung austauschen').click();
  await history.getByLabel('löschen: krause').click();
  await history.getByLabel('zurück').click();
  await history.waitFor({ state: 'detached' });
  await page.reload();
  await page.getByLabel('Verbindung austauschen').click();
  await history.getByText('demo', { exact: true }).waitFor();
  expect(await history.getByText('krause').count()).toBe(0);
});

test('unsent work goes only when the user agrees in so many words', async ({ page, server }) => {
  await signedIn(page);
  await page.getByText('Backup senden').click();
  await page.locator('app-wait-overlay .box').waitFor({ state: 'detached' });
  // as if a photo had waited for its upload
  await page.route(/func=getBackup/, async (route) => {
    const address = route.request().url().replace('http://localhost:4200', server.url);
    const backup = (await (await fetch(address)).json()) as object[];
    const tables = backup.filter((entry) => !('bilder_protokoll' in entry));
    await route.fulfill({ json: [...tables, { bilder_protokoll: [{ id: 1 }] }] });
  });
  await page.getByText('Backup wiederherstellen').click();
  await page.getByLabel('Backup wiederherstellen bkp').click();
  await agree(page, 'Das Backup wurde wiederhergestellt');

  await page.getByText('Laden Sie zunächst Ihre Daten hoch.').waitFor();
  expect(await page.getByText('übernehmen').count()).toBe(0);
  expect(await page.getByLabel('abmelden').count()).toBe(0);
  const question = page.locator('ion-alert', { hasText: 'noch nicht hochgeladen' });
  await page.getByText('Datenbank zurücksetzen').click();
  await question.getByRole('button', { name: 'abbrechen' }).click();
  await question.waitFor({ state: 'detached' });
  await page.reload();
  await page.getByText('Laden Sie zunächst Ihre Daten hoch.').waitFor();

  await page.getByText('Datenbank zurücksetzen').click();
  await question.getByRole('button', { name: 'Datenbank zurücksetzen' }).click();
  await page.getByText('App Version:').waitFor({ state: 'detached' });
  await page.getByRole('tab', { name: 'Startseite' }).click();
  await page.getByText('tragen Sie Ihre Benutzerdaten in den Einstellungen ein.').waitFor();
});

test('photos whose room is gone leave from the settings, those of floors with the account', async ({
  page,
  server,
}) => {
  await signedIn(page);
  const photo = (tp: string, lokalid: number) => {
    const fname = `${lokalid}.jpg`;
    return { tp, lokalid, fname, pfad: `Tarvo/${tp}/${tp[0]}${lokalid}` };
  };
  await addRows(page, {
    bilder_protokoll: [photo('raeume', 900000), photo('raeume', 1000000), photo('etagen', 900001)],
  });
  await page.getByText('Fotos (2)').waitFor();
  const send = page.getByRole('button', { name: 'Übrige Fotos hochladen (2)' });

  // without a connection nothing is given up
  server.fail('uploaddatei', { kind: 'loginPage' });
  await send.click();
  await agree(page, 'Überprüfen Sie die Internetverbindung');
  await send.click();
  await agree(page, 'die der Server nicht annimmt: 1');
  expect(server.photos()).toMatchObject([{ kette: 'raeume_900000_900000_0_0' }]);

  await page.getByLabel('abmelden').click();
  await agree(page, 'Fotos von Etagen (1)');
  await page.getByText('App Version:').waitFor({ state: 'detached' });
});

test('an error elsewhere does not free the screen while the account is replaced', async ({
  page,
  server,
}) => {
  server.fail('loadDB', { kind: 'slow', ms: 4000 });
  await signIn(page);
  const wait = page.locator('app-wait-overlay', { hasText: 'Anfrage an den Server' });
  await wait.waitFor();
  await page.evaluate(() => void Promise.reject(new Error('elsewhere')));
  await agree(page, 'elsewhere');
  await wait.waitFor();
  await page.getByRole('button', { name: "los geht's!" }).waitFor();
});

test('a double tap answers no question', async ({ page }) => {
  await signedIn(page);
  const row = page.getByText('Datenbank zurücksetzen').first();
  const question = page.locator('ion-alert');
  await row.click();
  const { y } = (await question.getByRole('button', { name: 'Datenbank' }).boundingBox())!;
  await question.getByText('abbrechen').click();
  await question.waitFor({ state: 'detached' });

  // the row lies where the question will have the button that says yes
  const below = (await row.boundingBox())!.y - y;
  await page.locator('app-account ion-content').evaluate(async (content, by) => {
    await (content as HTMLIonContentElement).scrollByPoint(0, by, 0);
  }, below);
  for (const pause of [0, 150]) {
    await page.touchscreen.tap(270, y + 8);
    await page.waitForTimeout(pause);
    await page.touchscreen.tap(270, y + 8);
    await question.getByText('abbrechen').click();
    await question.waitFor({ state: 'detached' });
  }
  await page.getByText('App Version:').waitFor();

  // nor does it take back what it has just switched, on its name or beside it
  const setting = page.getByRole('switch', { name: 'Vorgänge im Hintergrund' });
  await setting.scrollIntoViewIfNeeded();
  const box = (await setting.boundingBox())!;
  for (const [x, on] of [
    [20, false],
    [box.width - 20, true],
  ] as const) {
    await page.waitForTimeout(400);
    await page.touchscreen.tap(box.x + x, box.y + 24);
    await page.touchscreen.tap(box.x + x, box.y + 24);
    await expect.poll(() => setting.getAttribute('aria-checked')).toBe(`${on}`);
  }
});

test('after the sign-out no name is left in the files of the device', async ({
  page,
  phone,
  server,
}) => {
  await signedIn(page);
  const names = [server.rows('vrk_objekte')[0]!.kurzname!, 'Notburga'];
  const user = { name: 'Notburga'.repeat(10) };
  await addRows(page, { vrk_user: Array.from({ length: 20_000 }, () => user) });
  // what a change overwrites lies in the journal
  await runSql(page, "UPDATE vrk_user SET vorname = 'x'");
  const inBrowser = () =>
    page.evaluate(async () => {
      const read = async (folder: FileSystemDirectoryHandle): Promise<string[]> => {
        const texts: string[] = [];
        for await (const entry of folder.values())
          if (entry instanceof FileSystemFileHandle)
            texts.push(await (await entry.getFile()).text());
          else texts.push(...(await read(entry as FileSystemDirectoryHandle)));
        return texts;
      };
      return read(await navigator.storage.getDirectory());
    });
  const found = async () => {
    const files = phone?.contents() ?? (await inBrowser());
    return names.filter((each) => files.some((text) => text.includes(each)));
  };
  expect(await found()).toEqual(names);
  await page.getByLabel('abmelden').click();
  await page.locator('ion-alert').getByText('abmelden', { exact: true }).click();
  await page.getByText('App Version:').waitFor({ state: 'detached' });
  expect(await found()).toEqual([]);
});

test('unsent work leads to the list that sends it, which leads back to the rest', async ({
  page,
  server,
}) => {
  await signedIn(page);
  const id = 1000000;
  await addRows(page, {
    vrk_stoerung: [{ id, objekt_id: 1, beschreibung: 'Leck' }],
    vrk_ticket: [{ id, objekt_id: 1, beschreibung: 'Schlüssel' }],
  });
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const upload = async () => {
    await page.getByRole('checkbox', { name: 'alle auswählen' }).click();
    await button('Hochladen (1)').click();
    await agree(page, 'Möchten Sie');
  };
  await page.getByRole('tab', { name: 'Einstellungen' }).click();
  await button('Störungen (1)').click();
  await upload();
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  await button('zurück').click();
  await button('Störungen (1)').waitFor({ state: 'detached' });

  // whoever has gone on learns of it where he is by then
  await button('Tickets (1)').click();
  server.fail('uploadmst', { kind: 'slow', ms: 2000 });
  await upload();
  await page.getByText('Die Tickets werden hochgeladen').waitFor();
  await page.touchscreen.tap(195, 40);
  await goBack(page);
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  await button('Tickets (1)').waitFor({ state: 'detached' });
  expect(server.rows('vrk_ticket').at(-1)!.beschreibung).toBe('Schlüssel');
});
