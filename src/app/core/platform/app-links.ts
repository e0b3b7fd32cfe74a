import { inPhoneApp } from './app';

const ownTarget = /\/(product-details|invite)\/[^/]+\/$/;

/** Hears the store's own links that open the app, the one that started it included. */
export async function onAppLink(hear: (target: string) => void): Promise<void> {
  if (inPhoneApp()) {
    const { App } = await import('@capacitor/app');
    await App.addListener('appUrlOpen', ({ url }) => ownTarget.test(url) && hear(url));
    return;
  }
  // The router may have gone on since, so the address that the page was opened with counts.
  const [opened] = performance.getEntriesByType('navigation');
  if (opened && ownTarget.test(opened.name)) hear(opened.name);
}
