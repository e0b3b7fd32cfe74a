import {
  type BrowserContext,
  type BrowserContextOptions,
  type Page,
  test as base,
} from '@playwright/test';

/** Ionic's settings, which it reads from the session. */
const WITHOUT_ANIMATIONS = `sessionStorage.setItem('ionic-persist-config', '{"animated":false}')`;

/**
 * For tests with several people: each call of `phone` returns a page on another new phone. These phones show no animations, which
 * would take a quarter of the processor time. Tests with Playwright's own `page` show them.
 */
export const test = base.extend<{ phone: (more?: BrowserContextOptions) => Promise<Page> }>({
  phone: async ({ browser }, use) => {
    const phones: BrowserContext[] = [];
    await use(async (more) => {
      const phone = await browser.newContext({
        geolocation: { latitude: 28.6315, longitude: 77.2167 },
        permissions: ['geolocation'],
        ...more,
      });
      phones.push(phone);
      await phone.addInitScript(WITHOUT_ANIMATIONS);
      return phone.newPage();
    });
    await Promise.all(phones.map((phone) => phone.close()));
  },
});
