import { expect } from '@playwright/test';
import en from '../src/assets/i18n/en.json' with { type: 'json' };
import {
  askForCode,
  button,
  code,
  enterCode,
  introduce,
  newNumber,
  openApp,
  signIn,
} from './people.ts';
import { test } from './phones.ts';
import { add, addAnother, cartButton, expectInCart, openCart, openShelf } from './shopping.ts';

test('a guest fills a cart, then signs in and finds it again', async ({ phone }) => {
  const guest = await phone();
  await openApp(guest);
  await openShelf(guest);
  await add(guest, 'Tomatoes');
  await addAnother(guest, 'Tomatoes');
  await add(guest, 'Bananas');
  await openCart(guest);
  await expectInCart(guest, { Tomatoes: 2, Bananas: 1 });

  // Without an account there is no order.
  await button(guest, en.USER_CART.checkout).click();
  await button(guest, en.ORDER_SUMMARY.place_order).click();
  const phoneNo = newNumber();
  await askForCode(guest, phoneNo);
  await enterCode(guest, code);
  await introduce(guest, 'Gita');
  await expect(cartButton(guest)).toContainText('2');
  await openCart(guest);
  await expectInCart(guest, { Tomatoes: 2, Bananas: 1 });

  const second = await phone();
  await signIn(second, phoneNo);
  await openCart(second);
  await expectInCart(second, { Bananas: 1, Tomatoes: 2 });
});
