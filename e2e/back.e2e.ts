import type { Page } from 'playwright-core';
import { inject } from 'vitest';

import { agree, choose, goBack, signedIn } from './device';
import { showCode } from './hardware';
import { describe, expect, onPhone, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const closed = (page: Page, what: string) => page.locator(what).waitFor({ state: 'detached' });
const question = (page: Page) => page.locator('ion-alert', { hasText: 'noch nicht gespeichert' });

type Way = (page: Page) => Promise<unknown>;
const IN_BROWSER: Record<string, Way> = {
  'with the back button of a browser': (page) => page.goBack(),
  'with the back key of a phone': (page) =>
    page.evaluate(() => document.dispatchEvent(new Event('backbutton'))),
};
/** An iPhone has no key. */
const WAYS = { browser: IN_BROWSER, android: { 'with the back key': goBack }, ios: {} };

/** The phone's shell sends its key as an event, which Ionic only hears there. */
async function hearKey(page: Page): Promise<void> {
  const config = JSON.stringify({ hardwareBackButton: true });
  await page.addInitScript((text) => sessionStorage.setItem('ionic-persist-config', text), config);
}

describe.each<[string, Way]>(Object.entries(WAYS[inject('device')]))('%s', (_, back) => {
  describe('over a page', () => {
    test.override({ built: 'gallery' });

    test('one press closes what lies on top', async ({ page }) => {
      await hearKey(page);
      await page.goto('/fields');
      await button(page, '8:15').click();
      await page.locator('ion-datetime').getByRole('button', { name: '08:15' }).click();
      const wheel = page.locator('ion-popover ion-picker');
      await wheel.waitFor();
      await back(page);
      await wheel.waitFor({ state: 'hidden' });
      expect(await page.locator('ion-datetime').isVisible()).toBe(true);
      await back(page);
      await closed(page, 'ion-modal');

      // nobody has to sign
      await button(page, 'Obligatory signature').click();
      await page.locator('canvas').waitFor();
      await back(page);
      await closed(page, 'canvas');
      expect(new URL(page.url()).pathname).toBe('/fields');
    });

    test('a dialog with text in it asks, whichever way it is left', async ({ page }) => {
      await hearKey(page);
      await page.goto('/dialog');
      await button(page, 'Popover').first().click();
      const text = page.getByLabel('Text');
      await text.fill('Riss im Putz');
      const ways = {
        back: () => back(page),
        escape: () => page.keyboard.press('Escape'),
        arrow: () => button(page, 'zurück').last().click(),
        outside: () => page.touchscreen.tap(195, 20),
      };
      for (const leave of Object.values(ways)) {
        await leave();
        await question(page).waitFor();
        await back(page);
        await question(page).waitFor({ state: 'detached' });
        expect(await text.inputValue()).toBe('Riss im Putz');
      }
      await back(page);
      await agree(page, 'noch nicht gespeichert');
      await closed(page, 'ion-modal');
      await page.getByText('Result: nothing').waitFor();
    });
  });

  test('from a page over a form to the menu, one thing at a time, and nothing typed is lost', async ({
    page: before,
    server,
  }) => {
    await signedIn(before);
    const page = await before.context().newPage();
    await before.close();
    await hearKey(page);
    await page.goto('/RListePage');
    const room = server.rows('vrk_raumbuch').find((each) => each.geschoss && each.barcode)!;
    await showCode(page, `${room.barcode}`);
    await button(page, 'Scannen').click();
    const name = page.getByLabel('Raumname');
    await name.fill('Archiv');
    await button(page, /Mängel/).click();
    await page.waitForURL('/MstMglPage');
    await back(page);
    await page.waitForURL('/RListePage');

    await back(page);
    await question(page).waitFor();
    await back(page);
    await question(page).waitFor({ state: 'detached' });
    expect(await name.inputValue()).toBe('Archiv');
    await back(page);
    await agree(page, 'noch nicht gespeichert');
    await closed(page, 'record-form');

    // a prompt with text in it asks too
    await button(page, 'Anlegen').click();
    await choose(page, /^Objekt/, 'Kita Am Anger');
    await button(page, '+ Gebäude').click();
    const building = page.locator('ion-alert input');
    await building.fill('Anbau');
    await back(page);
    await question(page).waitFor();
    await back(page);
    await question(page).waitFor({ state: 'detached' });
    expect(await building.inputValue()).toBe('Anbau');
    await back(page);
    await agree(page, 'noch nicht gespeichert');
    await closed(page, 'ion-alert');
    await back(page);
    await agree(page, 'noch nicht gespeichert');
    await closed(page, 'record-form');

    await back(page);
    await page.waitForURL('/tabs/home');
  });
});

describe.skipIf(onPhone)('the history of a browser', () => {
  test.override({ built: 'gallery' });

  test('is as long after many dialogs as after one, and leads out of the app', async ({ page }) => {
    await page.goto('about:blank');
    await page.goto('/');
    await page.getByText('Dialogs and popovers').click();
    const open = async () => {
      await button(page, 'Dialog').click();
      await page.getByLabel('Text').waitFor();
    };
    const lengths = new Set<number>();
    for (let i = 0; i < 4; i++) {
      await open();
      await (i % 2 ? page.goBack() : button(page, 'zurück').last().click());
      await closed(page, 'ion-modal');
      lengths.add(await page.evaluate(() => history.length));
    }
    expect([...lengths]).toHaveLength(1);

    // what was closed doesn't come back
    await page.goForward();
    await open();
    await page.goBack();
    await closed(page, 'ion-modal');
    await page.goBack();
    await page.waitForURL('/');
    // the app's own way down its entries takes a moment
    await page.waitForFunction(() => history.state.step === 0);
    await page.goBack();
    await page.waitForURL('about:blank');
  });
});
