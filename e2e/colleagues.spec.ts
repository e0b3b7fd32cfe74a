import { type Page, expect } from '@playwright/test';
import en from '../src/assets/i18n/en.json' with { type: 'json' };
import { button, confirm, people, signIn } from './people.ts';
import { test } from './phones.ts';

const texts = en.REFERRAL_SETTINGS;
const field = (page: Page, label: string) =>
  page.locator('app-referral-settings').getByLabel(label);

test('a form that stood open while a colleague saved does not undo it', async ({ phone }) => {
  const [first, second] = [await phone(), await phone()];
  for (const page of [first, second]) {
    await signIn(page, people.admin);
    await page.goto('/referral-settings');
    await expect(field(page, texts.cashback_for_referrer)).toBeVisible();
  }
  await field(first, texts.cashback_for_referrer).fill('33');
  await field(second, texts.no_of_times_cashback_to_referrer).fill('7');
  for (const page of [first, second]) {
    await button(page, en.SHARED.save).click();
    await confirm(page, texts.save_settings_msg);
  }
  await first.reload();
  await expect(field(first, texts.cashback_for_referrer)).toHaveValue('33');
  await expect(field(first, texts.no_of_times_cashback_to_referrer)).toHaveValue('7');
});

test('two colleagues change one offer', async ({ phone }) => {
  const [first, second] = [await phone(), await phone()];
  for (const page of [first, second]) {
    await signIn(page, people.admin);
    await page.goto('/offer-settings');
    await page.getByText('Tea time').click();
  }
  await first.getByLabel(en.OFFER_CREATE.offer_name).fill('Tea week');
  await second.getByRole('textbox', { name: en.OFFER_CREATE.offer_description }).fill('Hurry!');
  for (const page of [first, second]) {
    await button(page, en.SHARED.save).click();
    await confirm(page, en.OFFER_CREATE.offer_data_saved);
  }
  await expect(second).toHaveURL(/offer-settings/);
  await second.reload();
  await second.getByText('Tea week').click();
  await expect(second.getByText('Hurry!')).toBeVisible();
});
