import { expect, test } from './setup';

test.override({ built: 'gallery' });

test('OK takes the day that the calendar marks, also for a date before its years', async ({
  page,
}) => {
  await page.goto('/fields');
  const field = page.locator('#old');
  expect(await field.innerText()).toBe('03.05.2024');
  await field.tap();
  const marked = page.locator('ion-datetime [aria-selected=true]');
  expect(await marked.getAttribute('aria-label')).toBe('Mittwoch, 1. Januar');
  await page.getByRole('button', { name: 'OK', exact: true }).tap();
  await expect.poll(() => field.innerText()).toBe('01.01.2025');
});
