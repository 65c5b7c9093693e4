import type { Page } from 'playwright-core';

import { turn } from './hardware';
import { expect, test } from './setup';

test.override({ built: 'gallery' });

/** Share of the image's dark pixels in each quarter of its width, and its corner. */
async function drawn(page: Page) {
  return page.getByAltText('Signature').evaluate(async (image: HTMLImageElement) => {
    await image.decode();
    const canvas = new OffscreenCanvas(image.naturalWidth, image.naturalHeight);
    const context = canvas.getContext('2d')!;
    context.drawImage(image, 0, 0);
    const dark: number[] = [];
    const { data, width } = context.getImageData(0, 0, canvas.width, canvas.height);
    for (let i = 0; i < data.length; i += 4) if (data[i] < 128) dark.push((i / 4) % width);
    return {
      size: [canvas.width, canvas.height],
      corner: [...data.slice(0, 4)],
      from: Math.min(...dark),
      to: Math.max(...dark),
    };
  });
}

test('the signature starts empty after a turn and is exact on a narrow phone', async ({ page }) => {
  await page.goto('/fields');
  const open = page.getByRole('button', { name: 'Obligatory signature' });
  await open.click();
  const surface = page.locator('canvas');
  const accept = page.getByRole('button', { name: 'übernehmen' });
  const dot = async (part: number) => {
    const { width, height } = (await surface.boundingBox())!;
    await surface.tap({ position: { x: width * part, y: height / 2 } });
  };
  await surface.waitFor();
  expect(await accept.isDisabled()).toBe(true);
  await dot(0.5);
  await expect.poll(() => accept.isEnabled()).toBe(true);

  const old = await surface.elementHandle();
  await turn(page);
  await old!.waitForElementState('hidden');
  await surface.waitFor();
  expect(await accept.isDisabled()).toBe(true);
  expect(await page.getByRole('button', { name: 'abbrechen' }).count()).toBe(0);
  // a tap beside it leads nowhere, but the arrow back to where nothing is signed
  await page.mouse.click(5, 5);
  await page.getByRole('button', { name: 'zurück' }).last().click();
  await surface.waitFor({ state: 'detached' });
  expect(await page.getByAltText('Signature').count()).toBe(0);
  await open.click();
  await surface.waitFor();

  await dot(0.8);
  await accept.click();
  const { from, to, ...image } = await drawn(page);
  expect(image).toEqual({ size: [500, 300], corner: [255, 255, 255, 255] });
  expect([from, to].map((x) => Math.abs(x - 400) < 4)).toEqual([true, true]);
});
