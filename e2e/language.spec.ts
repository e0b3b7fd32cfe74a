import { expect, test } from '@playwright/test';
import arabic from '../src/assets/i18n/ar.json' with { type: 'json' };
import en from '../src/assets/i18n/en.json' with { type: 'json' };
import { button, signUp } from './people.ts';
import {
  addToCart,
  cartButton,
  checkOut,
  openCart,
  openShelf,
  orderCard,
  placeOrder,
} from './shopping.ts';

// The file's own type lacks texts that aren't translated yet.
const translated: object = arabic;
const ar = translated as typeof en;

test('a customer switches to Arabic and orders, and the app stays in Arabic after a restart', async ({
  page,
}) => {
  await signUp(page, 'Asha');
  await page.locator('ion-menu-button').filter({ visible: true }).click();
  await button(page, en.SIDEMENU.language_settings).click();
  await page.getByRole('button', { name: 'العربية' }).click();
  await expect(page).toHaveURL(/shop-categories/);
  await expect(page.locator('html')).toHaveAttribute('dir', 'rtl');
  await expect(button(page, ar.SHARED.menu)).toBeVisible();

  await openShelf(page);
  await addToCart(page, 'Tomatoes', ar);
  await addToCart(page, 'Sunflower oil 1 l', ar);
  await expect(cartButton(page)).toContainText('2');
  await openCart(page);
  await checkOut(page, ar);
  const number = await placeOrder(page, ar);

  await page.reload();
  const order = orderCard(page, number);
  await expect(order).toContainText(ar.USER_ORDER_DETAILS.waits_for_store);
  await expect(order.getByRole('button', { name: ar.USER_ORDER_HISTORY.view_order })).toBeVisible();
});
