import { rmSync } from 'node:fs';
import { type Page, expect } from '@playwright/test';
import { KEYS, StandIns } from '../server/gateways/stand-ins.ts';
import { serve } from '../server/main.ts';
import en from '../src/assets/i18n/en.json' with { type: 'json' };
import { button, code, confirm, openTab, people, signIn } from './people.ts';
import { test } from './phones.ts';
import { openOrder } from './shopping.ts';

// A store of its own, in this very process: whatever it asks the providers, their stand-ins answer.
const port = Number(process.env['E2E_PORT'] ?? 4310) + 10;
test.use({ baseURL: `http://localhost:${port}` });
const there = new StandIns();

test.beforeAll(async () => {
  rmSync('tmp/providers', { recursive: true, force: true });
  Object.assign(process.env, { DATA: 'tmp/providers', STORE_FIXED_CODE: code });
  globalThis.fetch = there.fetch;
  await serve(port, 'dist/app/browser');
});

/** What the providers' own scripts do, as far as the app uses them. The customer answers by a button. */
const ask = `window.ask = (text) => new Promise((answer) => {
  const button = Object.assign(document.createElement('button'), { textContent: text });
  button.style.cssText = 'position: fixed; inset: 40% 0; z-index: 2147483647';
  button.onclick = () => { button.remove(); answer(); };
  document.body.append(button);
});`;

const scripts = {
  'https://checkout.razorpay.com/v1/checkout.js': `${ask}
    window.Razorpay = class {
      constructor(options) { this.options = options; }
      async open() {
        const { key, amount, currency, handler } = this.options;
        await ask('Pay ' + currency + ' ' + amount + ' to ' + key);
        handler({ razorpay_payment_id: await payAtRazorpay(amount, currency) });
      }
    };`,
  'https://js.stripe.com/v3/': `${ask}
    window.Stripe = (key) => ({
      elements: () => ({
        create: () => ({
          mount: (place) => (document.querySelector(place).textContent = 'A card for ' + key),
          on() {},
        }),
      }),
      createPaymentMethod: async () => ({ paymentMethod: { id: await enterCard('asks') } }),
      async handleNextAction({ clientSecret }) {
        await ask('Your bank asks: is it you?');
        await answerBank(clientSecret);
        return {};
      },
    });`,
};

async function meetProviders(page: Page): Promise<void> {
  for (const [address, body] of Object.entries(scripts)) {
    await page.route(address, (route) => route.fulfill({ contentType: 'text/javascript', body }));
  }
  await page.exposeFunction('payAtRazorpay', there.payAtRazorpay.bind(there));
  await page.exposeFunction('enterCard', there.enterCard.bind(there));
  await page.exposeFunction('answerBank', (secret: string) => there.answerBank(secret));
}

test('orders are paid at the providers themselves once the owner has set their keys', async ({
  phone,
}) => {
  test.slow();
  const owner = await phone();
  await signIn(owner, people.admin);
  await owner.goto('/admin-payment-settings');
  const text = en.ADMIN_PAYMENT_SETTINGS;
  await owner.getByLabel(text.razorpay_id).fill(KEYS.razorpay.id);
  await owner.getByLabel(text.publishable_key).fill(KEYS.stripe.publishableKey);
  await button(owner, en.HOME.save).click();
  await confirm(owner, text.data_saved_successfully);
  // The sandbox's secrets are worth nothing there.
  const warning = (key: string) => owner.getByText(text.missing_keys.replace('{{keys}}', key));
  await expect(warning(text.razorpay_key_secret)).toBeVisible();
  await owner.getByLabel(text.razorpay_key_secret).fill(KEYS.razorpay.keySecret);
  await owner.getByLabel(text.secret_key).first().fill(KEYS.stripe.keySecret);
  await button(owner, en.HOME.save).click();
  await confirm(owner, text.data_saved_successfully);
  await expect(warning('')).toHaveCount(0);

  const customer = await phone();
  await meetProviders(customer);
  await signIn(customer, people.customer);
  const pay = async (order: string, caption: string, provider: string) => {
    await openTab(customer, en.SIDEMENU.my_orders);
    await openOrder(customer, order);
    await button(customer, caption).click();
    // Two providers take cards.
    const cards = `${en.SHARED.credit_debit_cards} ${provider}`;
    await customer.getByRole('button', { name: cards }).click();
    await confirm(customer, en.SHARED.payment_mode_alert_msg, en.SHARED.yes);
  };

  await pay('ORD1013', en.USER_ORDER_DETAILS.retry_payment, 'Razorpay');
  await customer.getByText(`to ${KEYS.razorpay.id}`).click();
  await confirm(customer, en.ORDER_SERVICE.payment_is_successful);
  const [atRazorpay] = there.payments.values();
  expect(atRazorpay).toMatchObject({ amount: 76_908, currency: 'INR', state: 'paid' });

  await pay('ORD1012', en.USER_ORDER_DETAILS.do_payment, 'Stripe');
  await expect(customer.getByText(KEYS.stripe.publishableKey)).toBeVisible();
  await button(customer, en.ORDER_PAYMENT.complete_payment).click();
  await customer.getByText('Your bank asks').click();
  await confirm(customer, en.ORDER_SERVICE.payment_is_successful);
  expect(there.taken).toBe(2);
});
