import { expect } from '@playwright/test';
import en from '../src/assets/i18n/en.json' with { type: 'json' };
import { button, signUp } from './people.ts';
import { test } from './phones.ts';
import { add, openCart, openShelf } from './shopping.ts';

test('the way back closes a dialog, and keeps what was typed below it', async ({ page }) => {
  await signUp(page, 'Asha');
  await openShelf(page);
  await add(page, 'Sunflower oil 1 l');
  await openCart(page);
  await button(page, en.USER_CART.checkout).click();
  const city = page.locator('app-new-address').getByLabel(en.NEW_ADDRESS.city);
  await city.fill('Pune');
  await page.getByText(en.NEW_ADDRESS.select_state).click();
  const states = page.getByRole('radio', { name: 'Delhi', exact: true });
  await expect(states).toBeVisible();

  await page.goBack();
  await expect(states).toBeHidden();
  await expect(city).toHaveValue('Pune');

  await page.goBack();
  await expect(button(page, en.USER_CART.checkout)).toBeVisible();
  await expect(page).toHaveURL(/user-cart/);
});
