import { expect, test } from '@playwright/test';
import axe, { type AxeResults } from 'axe-core';
import { people, signIn } from './people.ts';

const screens = {
  customer: [
    'tabs/tabs/shop-categories',
    'shop;categoryId=grocery',
    'product-details;productId=basmati-rice',
    'user-cart',
    'new-address',
    'tabs/tabs/user-order-history',
    'tabs/tabs/chat-bot',
  ],
  admin: ['tabs/tabs/admin-orders', 'admin-products', 'new-product;productId=basmati-rice'],
} as const;

for (const person of ['customer', 'admin'] as const) {
  test(`the screens of the ${person} have no accessibility faults`, async ({ page }) => {
    const faults = async () => {
      const { violations }: AxeResults = await page.evaluate('axe.run()');
      return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`));
    };
    await signIn(page, people[person]);
    for (const screen of screens[person]) {
      await page.goto(screen);
      await expect(page.locator('ion-content').filter({ visible: true }).last()).toHaveText(/\w/);
      await page.evaluate(axe.source);
      // Repeat the check, because a button's name is updated one frame after its content.
      await expect.poll(faults, screen).toEqual([]);
    }
  });
}
