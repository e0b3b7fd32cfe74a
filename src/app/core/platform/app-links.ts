import { inPhoneApp } from './app';

const ownTarget = /\/(product-details|invite)\/[^/]+\/$/;

/** Social networks and newsletters hang marks of their own on a link, such as "?fbclid=…". */
const plain = (url: string) => url.replace(/[?#].*/, '');

/** Hears the store's own links that open the app, the one that started it included. */
export async function onAppLink(hear: (target: string) => void): Promise<void> {
  const take = (url: string) => {
    if (ownTarget.test(plain(url))) hear(plain(url));
  };
  if (inPhoneApp()) {
    const { App } = await import('@capacitor/app');
    await App.addListener('appUrlOpen', ({ url }) => take(url));
    return;
  }
  // The router may have gone on since, so the address that the page was opened with counts.
  const [opened] = performance.getEntriesByType('navigation');
  if (opened) take(opened.name);
}
