import { inPhoneApp } from './app';

const appLinkPattern = /\/(product-details|invite)\/[^/]+\/$/;

/** Removes the query and the fragment. Social networks and newsletters add parameters of their own, such as "?fbclid=…". */
const removeQuery = (url: string) => url.replace(/[?#].*/, '');

/** Calls `onChange` for each of the store's links that opens the app, including the one that started it. */
export async function onAppLink(onChange: (link: string) => void): Promise<void> {
  const handleUrl = (url: string) => {
    if (appLinkPattern.test(removeQuery(url))) onChange(removeQuery(url));
  };
  if (inPhoneApp()) {
    const { App } = await import('@capacitor/app');
    await App.addListener('appUrlOpen', ({ url }) => handleUrl(url));
    return;
  }
  // The URL that the page was opened with, because the router may have moved on.
  const [navigationEntry] = performance.getEntriesByType('navigation');
  if (navigationEntry) handleUrl(navigationEntry.name);
}
