import { homePath } from '../../../common/home.ts';
import { Preferences } from '../core/platform/preferences';
import { documentUrl } from '../core/network/store-address';

/** How long the app's start waits for the preloaded home data, in milliseconds. After that, each record is loaded separately. */
const patience = 200;

type Memory = Partial<StoredValues>;

let asked: Promise<Memory | undefined> | undefined;

/**
 * Loads all data of the home page with one request, while most of the app is still loading. Does nothing if the phone has stored
 * that data already.
 */
export function prefetchHome(): void {
  asked = read().catch(() => undefined);
}

/** Returns the preloaded home data, or undefined if it doesn't arrive within `patience` ms. */
export const prefetchedHome = (): Promise<Memory | undefined> =>
  Promise.race([asked, new Promise<undefined>((go) => setTimeout(go, patience))]);

async function read(): Promise<Memory | undefined> {
  const { value } = await Preferences.get({ key: 'homeRecords' satisfies keyof StoredValues });
  if (value !== null) return undefined;
  const answer = await fetch(documentUrl(homePath));
  const { fields } = (await answer.json()) as { fields: { text: { stringValue: string } } };
  const home = JSON.parse(fields.text.stringValue) as Memory;
  const code = home.envConfig?.DEFAULT_APP_LANG;
  if (code && code !== 'en') fetchAhead(`assets/i18n/${code}.json`);
  return home;
}

/** Preloads a file, so that it is already on its way when the app requests it. */
function fetchAhead(file: string): void {
  const link = { rel: 'preload', as: 'fetch', crossOrigin: 'anonymous', href: file };
  document.head.append(Object.assign(document.createElement('link'), link));
}
