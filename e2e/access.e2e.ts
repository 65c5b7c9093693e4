import type { Locator, Page } from 'playwright-core';

import { choose, downloadActivity, openKeyboard, openModule } from './device';
import { turn } from './hardware';
import { openQuickCheck } from './quick-check';
import { describe, expect, onPhone, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const hasFocus = (page: Page, role: 'button' | 'heading', name: string) =>
  page
    .locator(':focus')
    .and(page.getByRole(role, { name, exact: true }))
    .waitFor();

test('the focus follows what opens and closes', async ({ page, server }) => {
  await openModule(page, 'AnListePage');
  await hasFocus(page, 'heading', 'Anlagen');
  await button(page, 'Anlegen').click();
  await hasFocus(page, 'heading', 'Anlage anlegen');
  await button(page, /^Objekt:/).click();
  await hasFocus(page, 'heading', 'Objekte');
  await page.keyboard.press('Escape');
  await hasFocus(page, 'button', 'Objekt: Objekt auswählen');
  await button(page, 'zurück').click();
  await hasFocus(page, 'button', 'anlegen');

  // A record opens also where the server doesn't answer.
  await button(page, 'Suchen').click();
  await choose(page, /^Objekt:/, 'Kita Am Anger');
  await choose(page, /^Gebäude:/, 'Haupthaus');
  await button(page, 'Suchen').last().click();
  server.fail('*', { kind: 'cutRequest' }, Infinity);
  await page.locator('register-search entry-row > button').first().click();
  await hasFocus(page, 'heading', 'Anlage bearbeiten');
});

test('the side menu has the keyboard while it covers the page', async ({ page }) => {
  await downloadActivity(page, 'Grundschule Lindenstraße', 'Rundgang Erdgeschoss');
  await page.locator('akt-row button').first().click();
  const focus = page.locator(':focus');
  const press = (key: string) => page.keyboard.press(key);
  const yes = button(page, 'ja').first();
  const menu = page.getByRole('complementary', { name: 'Räume' });
  const open = async () => {
    await button(page, 'Räume').click();
    await menu.and(focus).waitFor();
  };
  const onTitle = () => hasFocus(page, 'heading', 'Rundgang Erdgeschoss');

  await open();
  await yes.focus();
  await press('Space');
  expect(await yes.getAttribute('aria-pressed')).toBe('false');
  await press('Escape');
  await onTitle();
  await open();
  // an iPhone has no way back of its own, but a thumb beside the menu closes it too
  await (onPhone ? page.touchscreen.tap(20, 400) : page.goBack());
  await onTitle();

  await open();
  const other = menu.locator('button.name:not(.current)').first();
  while (!(await other.and(focus).count())) await press('Tab');
  await press('Enter');
  await onTitle();
  await page.locator('.element').getByText('2/6').waitFor();

  // a wide screen has room for both
  await page.setViewportSize({ width: 1180, height: 820 });
  await yes.focus();
  await press('Space');
  await expect.poll(() => yes.getAttribute('aria-pressed')).toBe('true');
});

test('a phone on its side shows what is typed above its keyboard', async ({ page }) => {
  await openModule(page, 'RListePage');
  await page.setViewportSize({ width: 844, height: 390 });
  await button(page, 'Anlegen').click();
  await choose(page, /^Objekt:/, 'Kita Am Anger');
  const keyboard = (open: boolean) =>
    page.setViewportSize({ width: 844, height: open ? 150 : 390 });

  const name = page.getByLabel('Raumname');
  await name.tap();
  await keyboard(true);
  const inView = async () => {
    const { y, height } = (await name.boundingBox())!;
    return y >= 0 && y + height <= 150;
  };
  await expect.poll(inView).toBe(true);
  // The bars must not come back under the finger while the keyboard is still there.
  await button(page, /^Kategorie:/).tap();
  await page.locator('such-liste').waitFor();
  await keyboard(false);
  await button(page, 'abbrechen').click();

  await button(page, '+ Gebäude').click();
  await page.locator('ion-alert input').tap();
  await keyboard(true);
  await button(page, 'speichern').last().click({ trial: true });
});

test('suggestions show between their field and the save bar above a keyboard @phones', async ({
  page,
}) => {
  await openModule(page, 'AnListePage');
  await button(page, 'Anlegen').click();
  await choose(page, /^Objekt:/, 'Kita Am Anger');
  const name = page.getByLabel('Name', { exact: true });
  await name.tap();
  await openKeyboard(page);
  await name.pressSequentially('Hei');
  const last = page.locator('suggest-field .items button').last();
  await last.waitFor();
  const bar = page.locator('ion-footer', { has: button(page, 'Anlage anlegen') });
  const bottomOf = async (part: Locator) => {
    const { y, height } = (await part.boundingBox())!;
    return y + height;
  };
  await expect.poll(async () => (await bottomOf(last)) <= (await bar.boundingBox())!.y).toBe(true);
  const title = page.getByRole('heading', { name: 'Anlage anlegen' });
  expect((await name.boundingBox())!.y).toBeGreaterThan(await bottomOf(title));
});

test('in a task no bar covers the number that is typed @phones', async ({ page }) => {
  await downloadActivity(page, 'Grundschule Lindenstraße', 'Wartung Haustechnik');
  await page.locator('akt-row button').first().click();
  for (const category of ['Sicherheit', 'Betrieb', 'Messwerte'])
    await button(page, `weiter: ${category}`).click();
  const field = page.getByLabel('Material in €');
  const isSeen = () =>
    field.evaluate((field) => {
      const { left, top, bottom } = field.getBoundingClientRect();
      return [top + 1, bottom - 1].every((y) => document.elementFromPoint(left + 9, y) === field);
    });
  const type = async (keyboard?: number) => {
    await field.tap();
    await openKeyboard(page, keyboard);
    // what scrolls smoothly has come to rest
    await page.waitForTimeout(500);
    await expect.poll(isSeen).toBe(true);
  };
  const resizeText = (size: string) =>
    page.evaluate((size) => (document.documentElement.style.fontSize = size), size);

  // the smallest iPhone, with the largest text of its ordinary sizes
  await page.setViewportSize({ width: 320, height: 568 });
  await resizeText('23px');
  await type(253);

  await field.blur();
  await resizeText('');
  await page.setViewportSize({ width: 844, height: 390 });
  await page.locator('.element').getByRole('button', { name: 'weiter' }).click();
  await page.locator('.element').getByText('2/').waitFor();
  await turn(page);
  await type();
});

describe('every button is in reach in large text, and beside the notch of a phone on its side', () => {
  const SIZES = [
    { width: 360, height: 740, notch: 0 },
    { width: 844, height: 390, notch: 59 },
  ];
  const STYLE = `
    @media (orientation: portrait) { * { text-size-adjust: 140% !important } }
    @media (orientation: landscape) {
      html { --ion-safe-area-left: 59px !important; --ion-safe-area-right: 59px !important }
    }`;

  const prepare = (page: Page) =>
    page.addInitScript((style) => {
      const sheet = new CSSStyleSheet();
      sheet.replaceSync(style);
      document.adoptedStyleSheets.push(sheet);
    }, STYLE);

  const outOfReach = (page: Page, notch: number) =>
    page.locator('button:not(.shade), a').evaluateAll((buttons, notch) => {
      const inert = (node?: Node | null): boolean =>
        !!node &&
        ((node as HTMLElement).inert || inert(node.parentNode ?? (node as ShadowRoot).host));
      return buttons
        .filter((button) => {
          const { left, right, width } = button.getBoundingClientRect();
          return width && (left < notch || right > innerWidth - notch) && !inert(button);
        })
        .map((button) => button.ariaLabel ?? button.textContent);
    }, notch);

  async function look(page: Page): Promise<void> {
    for (const { width, height, notch } of SIZES) {
      await page.setViewportSize({ width, height });
      await expect.poll(() => outOfReach(page, notch)).toEqual([]);
    }
  }

  test('in a task, in lists and in the menu', async ({ page }) => {
    await prepare(page);
    await downloadActivity(page, 'Kita Am Anger', 'Lager im Außendepot sichten');
    await page.locator('akt-row button').first().click();
    await page.locator('task-question').first().waitFor();
    await look(page);
    for (const list of ['MstStoPage', 'EnListePage', 'EqListePage', 'DaObjektePage']) {
      await page.goto(`/${list}`);
      await page.locator('module-switch').waitFor();
      await look(page);
    }
    await page.goto('/');
    await page.locator('summary').first().waitFor();
    await look(page);
  });

  test('in an evaluation and its side menu', async ({ page, server }) => {
    await prepare(page);
    await openQuickCheck(page, server);
    await button(page, /^Hauptgebäude/).click();
    await look(page);
    await button(page, /^0.01/).click();
    await page.locator('fragen-box section').first().waitFor();
    await look(page);
  });
});

describe('Ionic’s own names', () => {
  test.override({ built: 'gallery' });

  test('the calendar is named in the language of the screen', async ({ page }) => {
    await page.goto('/fields');
    await button(page, '03.05.2024 8:15').click();
    await button(page, 'nächster Monat').click();
    await button(page, 'Monat und Jahr wählen').click();
    await page.getByRole('slider', { name: 'Jahr' }).waitFor();
    await button(page, 'Tag wählen').click();
    await button(page, '08:15').click();
    await page.getByRole('slider', { name: 'Stunde' }).waitFor();
  });
});
