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
  test(`screen readers find their way, as ${person}`, async ({ page }) => {
    await signIn(page, people[person]);
    const faults: string[] = [];
    for (const screen of screens[person]) {
      await page.goto(screen);
      const content = page.locator('ion-content').filter({ visible: true });
      await expect(content.last()).toHaveText(/\w/);
      await page.evaluate(axe.source);
      const { violations }: AxeResults = await page.evaluate('axe.run()');
      for (const { id, nodes } of violations) {
        faults.push(...nodes.map(({ html }) => `${screen}: ${id}: ${html}`));
      }
    }
    expect(faults).toEqual([]);
  });
}
