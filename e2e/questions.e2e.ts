import { givePictures, openedBy } from './hardware';
import { expect, test } from './setup';

test.override({ built: 'gallery' });

test('a question is answered in every evaluation, and its rows are made once', async ({ page }) => {
  await page.goto('/fragen');
  const stored = page.locator('pre');
  const kinds = page.getByLabel('Evaluation');
  const second = page.locator('fragen-box section').nth(1);
  const rate = async () => {
    // sooner, it would be the other half of a double tap
    await page.waitForTimeout(400);
    await second.getByRole('checkbox', { name: '4' }).tap();
  };
  for (const kind of ['qs', 'fk', 'rb', 'tb', 'qc', 'qcn', 'zb']) {
    // Away and back before the first showing has made its rows.
    await kinds.evaluate((select: HTMLSelectElement, kind) => {
      for (const value of [kind, 'rb', kind]) {
        select.value = value;
        select.dispatchEvent(new Event('change'));
      }
    }, kind);
    await rate();
    await expect.poll(() => stored.innerText(), { message: kind }).toMatch(/"punkte":4/);
    // Both quick checks share a table.
    expect(await stored.innerText(), kind).toMatch(kind === 'qcn' ? /^12 rows/ : /^6 rows/);
    await rate();
    await expect.poll(() => stored.innerText(), { message: kind }).not.toMatch(/"punkte":4/);
  }
});

test('levels and buttons have room for a thumb, and none stands alone in a row', async ({
  page,
}) => {
  await page.goto('/fragen');
  await page.getByRole('button', { name: 'not relevant' }).click();
  const rowsOf = (selector: string) =>
    page
      .locator('fragen-box section')
      .nth(1)
      .evaluate((question, selector) => {
        const rows: Record<number, number[]> = {};
        for (const button of question.querySelectorAll(selector)) {
          const { top, width } = button.getBoundingClientRect();
          (rows[Math.round(top)] ??= []).push(width);
        }
        return { rows: Object.values(rows), tops: Object.keys(rows).map(Number) };
      }, selector);
  for (const width of [360, 390, 1180])
    for (const scale of ['traffic', 'six', 'eleven']) {
      // this page has margins that those of the app don't have
      await page.setViewportSize({ width: width + 32, height: 820 });
      await page.getByLabel('Answers').selectOption(scale);
      const levels = await rowsOf('.level, .relevant');
      const actions = await rowsOf('.action');
      const rows = [...levels.rows, ...actions.rows];
      const message = `${scale} on ${width}`;
      expect(Math.min(...rows.map(({ length }) => length)), message).toBeGreaterThan(1);
      expect(Math.min(...rows.flat()), message).toBeGreaterThanOrEqual(48);
      if (scale === 'traffic')
        expect(actions.tops[0] < levels.tops[0] + 48, message).toBe(width === 1180);
    }
});

test('the photo badge follows the camera dialog', async ({ page }) => {
  await page.goto('/fragen');
  const photo = page.locator('fragen-box section').first().getByRole('button', { name: 'Fotos' });
  await photo.tap();
  const picture = await page.screenshot({ type: 'jpeg' });
  await givePictures(page.locator('app-camera').getByRole('button', { name: 'Galerie' }), picture);
  await page.locator('app-camera img').waitFor();
  await page.locator('app-camera').getByRole('button', { name: 'zurück' }).tap();
  await expect.poll(() => photo.innerText()).toBe('1');
});

test('a tip file of the server opens', async ({ page }) => {
  await page.goto('/fragen');
  await page.getByRole('button', { name: 'Tipps' }).first().tap();
  const opened = await openedBy(page.getByRole('button', { name: 'Beispiel.png' }));
  expect(opened).toMatch(/^blob:|Beispiel\.png$/);
});
