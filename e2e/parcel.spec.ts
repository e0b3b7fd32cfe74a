import { type Page, expect } from '@playwright/test';
import en from '../src/assets/i18n/en.json' with { type: 'json' };
import { agreeToPay, button, confirm, people, signIn } from './people.ts';
import { test } from './phones.ts';

const {
  PICK_AND_DROP,
  PICK_AND_DROP_MAP: FORM,
  PICKUP_NAVIGATION,
  PICKUP_ORDERS,
  STORED_WORDS,
} = en;

/** Fills in one of the two addresses of a parcel. `fillMore` fills in the fields that only the pickup has. */
async function enterAddress(
  page: Page,
  opener: string,
  { street, pincode }: { street: string; pincode: string },
  fillMore = async () => {},
): Promise<void> {
  await page.getByText(opener).click();
  await page.getByRole('textbox', { name: FORM.complete_address }).fill(street);
  await page.getByRole('textbox', { name: FORM.city }).fill('New Delhi');
  await page.getByRole('textbox', { name: FORM.pincode }).fill(pincode);
  await fillMore();
  await button(page, FORM.show_address_on_map).click();
  await button(page, FORM.done).click();
}

test('an agent is led to the pickup of a parcel first, and then to its drop-off', async ({
  phone,
}) => {
  const [customer, ...agents] = [await phone(), await phone(), await phone()];
  await Promise.all([
    signIn(customer, people.customer),
    signIn(agents[0], people.agent),
    signIn(agents[1], people.otherAgent),
  ]);
  await customer.goto('/pick-and-drop');
  const pickup = { street: '3 Parcel Lane', pincode: '110001' };
  await enterAddress(customer, PICK_AND_DROP.pickup_location, pickup, async () => {
    await customer.getByText(FORM.select_state).click();
    await customer.getByText('Delhi', { exact: true }).click();
    const tomorrow = new Date(Date.now() + 24 * 3_600_000).toISOString().slice(0, 10);
    await customer.getByLabel(FORM.date).fill(tomorrow);
    await customer.getByLabel(FORM.time).fill('16:30');
  });
  const drop = { street: '5 Ribbon Street', pincode: '110017' };
  await enterAddress(customer, PICK_AND_DROP.drop_location, drop);
  await button(customer, PICK_AND_DROP.place_order).click();
  await agreeToPay(customer);
  await confirm(customer, PICK_AND_DROP.order_placed);

  // The server has chosen one of the two agents.
  const agent = await Promise.any(
    agents.map(async (one) => {
      await one.goto('/pickup-orders');
      await one.getByText('3 Parcel Lane, New Delhi, Delhi 110001').waitFor();
      return one;
    }),
  );
  await expect(agent.getByRole('link', { name: people.customer })).toBeVisible();
  const parcel = agent.locator('app-parcel-card').filter({ hasText: pickup.street });
  await parcel.getByRole('button', { name: PICKUP_ORDERS.start_pickup }).click();
  const map = agent.locator('app-pickup-navigation');
  await expect(map).toContainText(pickup.street);
  await button(agent, PICKUP_ORDERS.picked).click();
  await expect(map).toContainText('5 Ribbon Street, New Delhi, Delhi 110017');
  await expect(button(agent, PICKUP_NAVIGATION.delivered)).toBeVisible();
  await expect(
    customer.locator('app-parcel-card').filter({ hasText: pickup.street }),
  ).toContainText(STORED_WORDS.picked, { ignoreCase: true });
});
