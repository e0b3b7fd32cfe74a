import {
  type BrowserContext,
  type BrowserContextOptions,
  type Page,
  test as base,
} from '@playwright/test';

/** For tests with several people: each call of `phone` returns a page on another new phone. */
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
      return phone.newPage();
    });
    await Promise.all(phones.map((phone) => phone.close()));
  },
});
