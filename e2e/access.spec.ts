import { type Page, expect } from '@playwright/test';
import en from '../src/assets/i18n/en.json' with { type: 'json' };
import { bundleForBrowser } from '../server/proof/running-store.ts';
import type { Way, attempt } from './curious.ts';
import {
  askForCode,
  button,
  confirm,
  enterCode,
  fixedCode,
  newNumber,
  openSignIn,
  people,
  signIn,
  signUp,
} from './people.ts';
import { test } from './phones.ts';

declare const program: { attempt: typeof attempt };
type Attempt = [way: Way, target: string, data?: object];

const all = (attempts: Attempt[], outcome: string) =>
  attempts.map((attempt) => `${outcome}: ${JSON.stringify(attempt)}`);

/** Tries to access data without the app's screens. Returns the result of each attempt. */
async function tryAll(page: Page, attempts: Attempt[]): Promise<string[]> {
  await page.addScriptTag({ content: await bundleForBrowser('../../e2e/curious.ts') });
  const results: string[] = [];
  for (const attempt of attempts) {
    const outcome = await page.evaluate(
      ([way, target, data = {}]) => program.attempt(way, target, data),
      attempt,
    );
    results.push(...all([attempt], outcome));
  }
  return results;
}

test("other customers can't access a customer's order, address and cart", async ({ phone }) => {
  const reads: Attempt[] = [
    ['read', 'orders/pending'],
    ['read', 'orders/dispatched/agent/position'],
    ['ordersOf', 'meera'],
    ['read', 'users/meera/addresses/home'],
    ['list', 'users/meera/addresses'],
    ['read', 'users/meera/cart/tomatoes'],
    ['list', 'users/meera/cart'],
  ];
  const writes: Attempt[] = [
    ['update', 'orders/pending', { status: 'Cancelled' }],
    ['update', 'users/meera/addresses/home', { address: 'My own door' }],
    ['update', 'users/meera/cart/tomatoes', { quantity: 9 }],
    ['set', 'users/meera/cart/gift', { quantity: 1 }],
    ['delete', 'users/meera/cart/tomatoes'],
  ];
  const [meera, other] = [await phone(), await phone()];
  await signIn(meera, people.customer);
  expect(await tryAll(meera, reads)).toEqual(all(reads, 'done'));
  await signIn(other, people.otherCustomer);
  const attempts = [...reads, ...writes];
  expect(await tryAll(other, attempts)).toEqual(all(attempts, 'permission-denied'));
});

test("customers can't change the price or the payment of an order", async ({ page }) => {
  await signIn(page, people.customer);
  const attempts: Attempt[] = [
    { totalAmountToPaid: 1 },
    { delivery: 0 },
    { products: [] },
    { walletAmount: 500 },
    { status: 'Delivered' },
    { 'payment.completed': true },
    { payment: { completed: true, mode: 'cash', details: null } },
  ].map((changes) => ['update', 'orders/pending', changes]);
  expect(await tryAll(page, attempts)).toEqual(all(attempts, 'permission-denied'));
});

test("users can't give themselves a role or money", async ({ page }) => {
  await openSignIn(page);
  await askForCode(page, newNumber());
  await enterCode(page, fixedCode);
  // The account is new, and the customer can still write their personal details.
  await expect(page.getByText(en.HOME.personal_details)).toBeVisible();
  const attempts: Attempt[] = [
    ['update', 'users/{me}', { role: 'admin' }],
    ['update', 'users/{me}', { 'wallet.balance': 500 }],
    ['update', 'users/{me}', { 'wallet.cashback': 500 }],
    ['update', 'users/{me}', { membership: { isMember: true } }],
    ['set', 'users/{me}', { role: 'admin', active: true }],
    ['set', 'users/{me}/walletTransactions/gift', { type: 'credit', amount: 500 }],
    ['set', 'features/managers/managersList/{me}', { active: true, permissions: ['admin-orders'] }],
    ['call', 'wallet-addMoneyToSingleUserWallet', { uid: '{me}', amount: 500, type: 'wallet' }],
  ];
  expect(await tryAll(page, attempts)).toEqual(all(attempts, 'permission-denied'));
});

test('a user who is blocked while the app is open is signed out, and told why', async ({
  phone,
}) => {
  const [customer, admin] = [await phone(), await phone()];
  const phoneNo = await signUp(customer, 'Nina');
  await signIn(admin, people.admin);
  // Without a user in the URL, this page opens the list of all users.
  await admin.goto('/admin-allusers-details');
  await admin.getByRole('button', { name: phoneNo }).click();
  const person = admin.locator('app-admin-allusers-details');
  await person.locator('ion-segment-button').last().click();
  await button(admin, en.ADMIN_ALLUSERS_DETAILS.block_user).click();
  const question = admin.getByRole('alertdialog');
  await question.getByRole('button', { name: en.ADMIN_ALLUSERS.block, exact: true }).click();
  await confirm(admin, en.ADMIN_ALLUSERS.sucessfully_blocked_the_user);
  await confirm(customer, en.AUTH_SERVICE.admin_has_blocked_you);
});
