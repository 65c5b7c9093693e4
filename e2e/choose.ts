import type { Page } from 'playwright-core';

/**
 * Taps the field with this name or choice, then the choice in its list. Measurements do so too, in plain
 * Node, which can't load the phones of the tests.
 */
export async function choose(page: Page, field: string | RegExp, choice: string): Promise<void> {
  await page.getByRole('button', { name: field }).last().click();
  await page.locator('ion-modal').getByRole('searchbox').fill(choice);
  await page.locator('such-liste').getByText(choice, { exact: true }).click();
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  await page.locator('such-liste').waitFor({ state: 'detached' });
}
