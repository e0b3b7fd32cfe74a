import { homePath } from '../../../common/home.ts';
import { Preferences } from '../core/platform/preferences';
import { documentUrl } from '../core/network/store-address';

/** So long the program waits for it. Without it, it asks for each record by itself. */
const patience = 200;

type Memory = Partial<StoredValues>;

let asked: Promise<Memory | undefined> | undefined;

/** On a new phone: asks for what others remember of the home, while most of the program is still on its way. */
export function prefetchHome(): void {
  asked = read().catch(() => undefined);
}

/** What has come by now, or soon does. */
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

/** Whoever asks for the file later finds it on its way. */
function fetchAhead(file: string): void {
  const link = { rel: 'preload', as: 'fetch', crossOrigin: 'anonymous', href: file };
  document.head.append(Object.assign(document.createElement('link'), link));
}
