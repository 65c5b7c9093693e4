import type { Page } from 'playwright-core';

import { givePictures } from './hardware';
import { expect, test } from './setup';

test.override({ built: 'gallery' });

/** A readable picture. */
const picture = (page: Page) => page.screenshot({ type: 'jpeg' });

/** What the caller got, then the room and the queue as they are stored. */
async function outcome(page: Page) {
  await page.locator('output', { hasText: /./ }).waitFor();
  const [room, ...queue] = JSON.parse(await page.locator('pre').innerText());
  return { result: await page.locator('output').innerText(), room, queue };
}

test('a photo goes into its folder, the queue and the count, and out again', async ({ page }) => {
  await page.goto('/camera');
  await page.getByRole('button', { name: 'Room' }).click();
  await givePictures(
    page.getByRole('button', { name: 'Foto aufnehmen' }).first(),
    await picture(page),
  );
  const photo = page.locator('photo-tile img');
  await photo.waitFor();
  expect(await photo.evaluate((image: HTMLImageElement) => image.decode())).toBeUndefined();
  // also a back gesture tells the caller how many there are
  await page.keyboard.press('Escape');

  const { result, room, queue } = await outcome(page);
  expect(result).toBe('{"bilder":1}');
  const fname = expect.stringMatching(/^\d{13}\.jpg$/);
  expect(room).toEqual({ id: 64, bilder: 1, bildernamen: fname });
  expect(queue).toEqual([
    {
      id: 1,
      fname,
      oname: expect.stringMatching(/^IMG_\w+\.jpg$/i),
      filepath: expect.stringMatching(`^file:///.*Tarvo/raeume/r64/${room.bildernamen}$`),
      pfad: 'Tarvo/raeume/r64',
      tp: 'raeume',
      lokalid: 64,
      onlineid: 0,
      objekt_id: 3,
      itemid: 0,
      tosend: 0,
    },
  ]);

  await page.getByRole('button', { name: 'Room' }).click();
  await page.getByRole('button', { name: 'löschen' }).click();
  await page.locator('ion-alert').getByText('löschen', { exact: true }).click();
  await photo.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'zurück' }).click();
  expect(await outcome(page)).toEqual({
    result: '{"bilder":0}',
    room: { id: 64, bilder: 0, bildernamen: '' },
    queue: [],
  });
});

test('no more pictures come in than there may be, and the rest is told', async ({ page }) => {
  await page.goto('/camera');
  await page.getByRole('button', { name: 'Question' }).click();
  const broken = Buffer.from('no picture');
  const good = await picture(page);
  const gallery = page.getByRole('button', { name: 'Fotos aus der Galerie' }).first();
  await givePictures(gallery, good, broken, good, good, good, good, good);
  await page.getByText('mehr als möglich: 3').waitFor();
  await page.getByText('OK', { exact: true }).click();
  expect(await page.locator('photo-tile').count()).toBe(4);
});

test('a photo for a slot fills that one only', async ({ page }) => {
  await page.goto('/camera');
  await page.getByText('Five named photos').click();
  await page.getByRole('button', { name: 'Installation' }).click();
  const slot = page.getByRole('listitem').filter({ hasText: 'Typenschild' });
  await givePictures(slot.getByRole('button', { name: 'Foto aufnehmen' }), await picture(page));
  await slot.locator('img').waitFor();
  expect(await page.locator('photo-tile').count()).toBe(1);
});
