import { type Page, expect, test } from '@playwright/test';
import en from '../src/assets/i18n/en.json' with { type: 'json' };
import { agreeToPay, answerGateway, button, confirm, fillLabel, signUp } from './people.ts';

const { SHARED, SIDEMENU, USER_WALLET, WALLET_SERVICE } = en;

/** Opens a gateway's payment page, and pays or declines there. */
async function payWith(page: Page, mode: string, answer: 'Pay' | 'Decline'): Promise<void> {
  await button(page, mode).click();
  await agreeToPay(page, `by ${mode}?`);
  await answerGateway(page, answer);
}

test('a customer adds money to the wallet, and tries again after a declined payment', async ({
  page,
}) => {
  await signUp(page, 'Tara');
  await page.locator('ion-menu-button').filter({ visible: true }).click();
  await button(page, SIDEMENU.my_wallet).click();
  const wallet = page.locator('app-user-wallet');
  const balance = wallet.locator('dd').first();
  // The amount that each new customer gets.
  await expect(balance).toHaveText('₹25.00');

  const amount = wallet.getByRole('textbox', { name: USER_WALLET.enter_amount });
  await amount.fill('9976');
  await button(page, SHARED.upi).click();
  await confirm(page, fillLabel(USER_WALLET.max_limit_for_adding_money_in_wallet, '₹10,000.00'));

  await button(page, '₹500.00').click();
  await payWith(page, SHARED.paytm, 'Pay');
  await confirm(page, fillLabel(WALLET_SERVICE.successfully_added_to_your_wallet, '₹500.00'));
  await expect(balance).toHaveText('₹525.00');

  await button(page, '₹200.00').click();
  await payWith(page, SHARED.netbanking, 'Decline');
  const failure = page
    .getByRole('alertdialog')
    .filter({ hasText: WALLET_SERVICE.payment_failed_msg });
  await failure.getByRole('button', { name: WALLET_SERVICE.try_again }).click();
  await amount.fill('80.5');
  await payWith(page, SHARED.netbanking, 'Pay');
  await confirm(page, fillLabel(WALLET_SERVICE.successfully_added_to_your_wallet, '₹80.50'));
  await expect(balance).toHaveText('₹605.50');

  await button(page, USER_WALLET.view_all_transactions).click();
  const amounts = page.locator('app-wallet-transactions-modal .num');
  await expect(amounts).toHaveText(['+₹80.50', '+₹500.00', '+₹25.00']);

  // Going back doesn't lead to the gateways' pages.
  await button(page, SHARED.cancel).click();
  await button(page, SHARED.go_back).click();
  await expect(page).toHaveURL(/shop-categories/);
});
