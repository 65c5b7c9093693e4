import { turn } from './hardware';
import { expect, test } from './setup';

test.override({ built: 'gallery' });

const CLOSED = { state: 'detached' } as const;

test('long texts wrap and rows never overlap, on the way down and back up', async ({ page }) => {
  await page.goto('/select');
  await page.locator('tarvo-select .open').nth(2).click();
  const list = page.locator('virtual-list');
  await page.locator('such-liste button').first().waitFor();
  await page.evaluate(() => document.fonts.ready);

  const gaps = () =>
    list.evaluate((element) => {
      const rows = [...element.querySelectorAll('h2, button')].map((row) =>
        row.getBoundingClientRect(),
      );
      const view = element.getBoundingClientRect();
      const covered = rows[0].top <= view.top && rows.at(-1)!.bottom >= view.bottom;
      const apart = rows.some((row, i) => i && Math.abs(row.top - rows[i - 1].bottom) > 1);
      return { covered, apart, drawn: rows.length < 60 };
    });
  for (const top of [0, 300, 5_000, 400_000, 399_500, 399_000, 5_000, 0]) {
    await list.evaluate((element, top) => {
      element.scrollTop = top;
      return new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
    }, top);
    expect(await gaps(), `at ${top}`).toEqual({ covered: true, apart: false, drawn: true });
  }
  expect(await list.locator('h2').innerText()).toBe('Anlagen');

  // Reading upwards through rows that were never drawn, nothing jumps.
  await list.evaluate((element) => (element.scrollTop = 300_000));
  const jump = await list.evaluate(async (element) => {
    const frame = () => new Promise((done) => requestAnimationFrame(done));
    await frame();
    await frame();
    let worst = 0;
    for (let i = 0; i < 40; i++) {
      const middle = element.getBoundingClientRect().top + 300;
      const row = [...element.querySelectorAll('button')].find(
        (button) => button.getBoundingClientRect().bottom > middle,
      )!;
      const before = row.getBoundingClientRect().top;
      element.scrollTop -= 100;
      await frame();
      await frame();
      worst = Math.max(worst, Math.abs(row.getBoundingClientRect().top - before - 100));
    }
    return worst;
  });
  expect(jump).toBeLessThan(2);
});

test('a search finds rooms anywhere and hands back the tapped one', async ({ page }) => {
  await page.goto('/select');
  const field = page.locator('tarvo-select .open').first();
  await field.click();
  const rows = page.locator('such-liste button');
  await page.getByRole('searchbox').fill('LAGER');
  await expect.poll(() => rows.count()).toBe(1);
  await page.locator('such-liste h2').click();
  await rows.click();
  await page.locator('ion-modal').waitFor(CLOSED);
  expect(await field.innerText()).toContain('Ölager');

  await field.click();
  await rows.first().waitFor();
  await page.getByRole('button', { name: 'zurück' }).last().click();
  await page.locator('ion-modal').waitFor(CLOSED);
  expect(await field.innerText()).toContain('Ölager');
});

test('the single select confirms the marked row, and starts anew after a turn', async ({
  page,
}) => {
  await page.goto('/select');
  await page.locator('single-select .open').first().click();
  const marked = page.locator('such-liste [aria-pressed=true]');
  await marked.waitFor();
  expect(await marked.innerText()).toBe('Grundschule am Wald');

  // A keyboard takes half of the screen: that is no turn.
  await page.getByRole('searchbox').fill('rathaus');
  const device = await page.context().newCDPSession(page);
  await device.send('Emulation.setDeviceMetricsOverride', {
    width: 390,
    height: 300,
    deviceScaleFactor: 1,
    mobile: true,
    screenOrientation: { type: 'portraitPrimary', angle: 0 },
  });
  await page.getByRole('button', { name: 'Rathaus' }).click();
  await page.getByRole('searchbox').fill('');
  expect(await marked.innerText()).toBe('Rathaus');

  await turn(page);
  await marked.getByText('Grundschule am Wald').waitFor();
  await page.getByRole('searchbox').fill('nowhere');
  await page.getByRole('button', { name: 'OK' }).click();
  await page.locator('ion-modal').waitFor(CLOSED);
  expect((await page.locator('output').innerText()).trim()).toBe('2');
});
