import { beforeEach, inject } from 'vitest';

import { openModule } from './device';
import { showCode } from './hardware';
import { expect, test } from './setup';

beforeEach(({ skip }) => skip(inject('device') !== 'android', 'only Android does it'));

test('a photo that cost the app its life is there after the next start @phones', async ({
  page,
  phone,
  server,
}) => {
  const button = (name: string) => page.getByRole('button', { name });
  const room = server.rows('vrk_raumbuch').find((each) => each.geschoss && each.barcode)!;
  const openRoom = async () => {
    await showCode(page, room.barcode!);
    await button('Scannen').click();
    await page.getByLabel('Raumname').waitFor();
  };
  await openModule(page, 'RListePage');
  await openRoom();
  await button('Raum speichern').click();
  await page.getByText('Der Raum wurde aktualisiert!').waitFor();
  await button('Fotos').click();
  phone!.view.pictures = [await page.screenshot({ type: 'jpeg' })];
  phone!.view.endsApp = true;
  await button('Foto aufnehmen').click();

  await page.goto('/');
  await page.getByText('Ihr Foto ist trotzdem gespeichert.').waitFor();
  await page.goto('/RListePage');
  await openRoom();
  await expect.poll(() => button('Fotos').innerText()).toContain('1');
});
