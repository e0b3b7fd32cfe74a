import { expect } from '@playwright/test';
import en from '../src/assets/i18n/en.json' with { type: 'json' };
import { openTab, people, signIn, signUp } from './people.ts';
import { test } from './phones.ts';
import { checkOut, fillCart, openOrder, placeOrder } from './shopping.ts';

// These time zones are 25 hours apart, so it is never the same day in both.
for (const [here, there] of [
  ['Pacific/Pago_Pago', 'Pacific/Kiritimati'],
  ['Pacific/Kiritimati', 'Pacific/Pago_Pago'],
] as const) {
  test(`a delivery day that is chosen in ${here} is the same in ${there}`, async ({ phone }) => {
    const [customer, admin] = [
      await phone({ timezoneId: here }),
      await phone({ timezoneId: there }),
    ];
    await Promise.all([signUp(customer, 'Asha'), signIn(admin, people.admin)]);
    await fillCart(customer);
    await checkOut(customer);
    const day = customer.locator('app-order-summary .pick.day').last();
    await day.click();
    const chosen = await day.locator('b').innerText();
    const number = await placeOrder(customer);
    await openOrder(customer, number);
    await expect(customer.locator('app-delivery-schedule')).toContainText(chosen);
    await openTab(admin, en.SIDEMENU.orders);
    await openOrder(admin, number);
    await expect(admin.locator('app-delivery-schedule')).toContainText(chosen);
  });
}
