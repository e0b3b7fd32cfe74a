import { rmSync } from 'node:fs';
import { type BrowserContext, expect } from '@playwright/test';
import { FAKE_GATEWAY_KEYS, FakeGateways } from '../server/gateways/fake-gateways.ts';
import { serve } from '../server/main.ts';
import en from '../src/assets/i18n/en.json' with { type: 'json' };
import { agreeToPay, button, confirm, fixedCode, openTab, people, signIn } from './people.ts';
import { test } from './phones.ts';
import { backToOrders, openOrder, openPayment } from './shopping.ts';

// Runs a store in this process, so that `fetch` can be replaced: stand-ins answer its requests to the payment gateways.
const port = Number(process.env['E2E_PORT'] ?? 4310) + 15;
test.use({ baseURL: `http://localhost:${port}` });
const there = new FakeGateways();

test.beforeAll(async () => {
  rmSync('tmp/providers', { recursive: true, force: true });
  Object.assign(process.env, { DATA: 'tmp/providers', STORE_FIXED_CODE: fixedCode });
  globalThis.fetch = there.fetch;
  await serve(port, 'dist/app/browser');
});

/** Stand-ins for the gateways' own scripts, with the functions that the app uses. The customer answers with a button. */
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
        const { key, amount, currency, order_id, handler } = this.options;
        await ask('Pay ' + currency + ' ' + amount + ' to ' + key);
        handler({ razorpay_payment_id: await payAtRazorpay(order_id) });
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
  'https://securestage.paytmpayments.com/merchantpgpui/checkoutjs/merchants/shop.js': `${ask}
    let options;
    window.Paytm = { CheckoutJS: {
      onLoad: (ready) => ready(),
      init: async (given) => (options = given),
      async invoke() {
        const { orderId, token } = options.data;
        await ask('Pay with Paytm');
        if (token) await payOrder(orderId);
        options.handler.transactionStatus({ STATUS: 'TXN_SUCCESS', ORDERID: orderId });
      },
      close() {},
    } };`,
  'https://www.paypal.com/sdk/js?*': `${ask}
    window.paypal = {
      Buttons: ({ createOrder, onApprove }) => ({
        async render() {
          await ask('Pay with PayPal');
          const orderID = await createOrder();
          await payOrder(orderID);
          await onApprove({ orderID });
        },
      }),
    };`,
  'https://sdk.cashfree.com/js/v3/cashfree.js': `${ask}
    window.Cashfree = () => ({
      async checkout({ paymentSessionId }) {
        await ask('Pay with Cashfree');
        await payOrder(paymentSessionId.replace('session_', ''));
        location = '/thankyou';
      },
    });`,
};

/** Whether the app is still open when its customer has paid at Razorpay. */
let isHeard = true;

async function meetProviders(phone: BrowserContext): Promise<void> {
  for (const [address, body] of Object.entries(scripts)) {
    await phone.route(address, (route) => route.fulfill({ contentType: 'text/javascript', body }));
  }
  await phone.exposeFunction('payAtRazorpay', (order: string) => {
    const id = there.payAtRazorpay(order);
    return isHeard ? id : new Promise(() => {});
  });
  await phone.exposeFunction('enterCard', there.enterCard.bind(there));
  await phone.exposeFunction('answerBank', (secret: string) => there.answerBank(secret));
  await phone.exposeFunction('payOrder', (id: string) => there.payOrder(id));
}

test("customers can pay on the gateways' own pages once the owner has set the keys", async ({
  phone,
}) => {
  test.slow();
  const owner = await phone();
  await signIn(owner, people.admin);
  await owner.goto('/admin-payment-settings');
  const text = en.ADMIN_PAYMENT_SETTINGS;
  const save = async () => {
    await button(owner, en.HOME.save).click();
    await confirm(owner, text.data_saved_successfully);
  };
  const { razorpay, stripe, paytm, paypal, cashfree } = FAKE_GATEWAY_KEYS;
  await owner.getByLabel(text.paytm_merchant_id).fill(paytm.merchantId);
  await owner.getByLabel(text.razorpay_id).fill(razorpay.id);
  await owner.getByLabel(text.publishable_key).fill(stripe.publishableKey);
  await owner.getByLabel(text.client_id).fill(paypal.client_id);
  await owner.getByLabel(text.app_id).fill(cashfree.appId);
  await save();
  // The secrets of the sandbox aren't valid at the gateways.
  const warnings = owner.getByText(text.missing_keys.replace('{{keys}}', ''));
  await expect(warnings).toHaveCount(5);
  await owner.getByLabel(text.paytm_key).fill(paytm.key);
  await owner.getByLabel(text.razorpay_key_secret).fill(razorpay.keySecret);
  for (const [place, { keySecret }] of [stripe, paypal, cashfree].entries()) {
    await owner.getByLabel(text.secret_key).nth(place).fill(keySecret);
  }
  await save();
  await expect(warnings).toHaveCount(0);

  const customer = await phone();
  await meetProviders(customer.context());
  await signIn(customer, people.customer);
  await openTab(customer, en.SIDEMENU.my_orders);
  const choose = async (order: string, way: string) => {
    await openOrder(customer, order);
    await openPayment(customer);
    await customer.getByRole('button', { name: way }).click();
    await agreeToPay(customer);
  };
  const pay = async (order: string, way: string, steps: () => Promise<void>) => {
    await choose(order, way);
    await steps();
    await confirm(customer, en.ORDER_SERVICE.payment_is_successful);
    await backToOrders(customer);
  };
  const tap = (words: string) => () => customer.getByText(words).click();

  // Two gateways accept cards.
  const cards = en.SHARED.credit_debit_cards;
  await pay('ORD1013', `${cards} Razorpay`, tap(`Pay INR 76908 to ${razorpay.id}`));
  await pay('ORD1012', `${cards} Stripe`, async () => {
    await expect(customer.getByText(stripe.publishableKey)).toBeVisible();
    await button(customer, en.ORDER_PAYMENT.complete_payment).click();
    await tap('Your bank asks')();
  });
  await pay('ORD1011', en.SHARED.paytm, tap('Pay with Paytm'));
  await pay('ORD1009', en.SHARED.paypal, tap('Pay with PayPal'));
  await pay('ORD1008', en.SHARED.cashfree, async () => {
    const page = await customer.waitForEvent('popup');
    await page.getByText('Pay with Cashfree').click();
  });

  // The app is closed before it hears from Razorpay about the payment. When it is opened again, it asks the server to look for
  // it.
  await choose('ORD1010', `${cards} Razorpay`);
  isHeard = false;
  await customer.getByText(`to ${razorpay.id}`).click();
  await expect(customer.getByText(`to ${razorpay.id}`)).toBeHidden();
  await customer.goto('/tabs/tabs/user-order-history');
  await openOrder(customer, 'ORD1010');
  await expect(customer.getByText(en.USER_ORDER_DETAILS.payment_is_successful)).toBeVisible();
  expect(there.chargeCount).toBe(6);
});
