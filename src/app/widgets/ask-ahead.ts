import { type DocumentSnapshot, doc, onSnapshot } from 'firebase/firestore';
import { firestore } from '../core/connection';
import { firstRecords, listAt } from './page-records';
import type { WidgetPage } from './widget';

/** By then the home page stands, on a slow line too. */
const settledAfter = 20_000;

/**
 * Asks for what the first screen shows, while most of the program is still on its way. For as long as these are followed,
 * the database answers whoever reads the same at once.
 */
export function askAhead(): void {
  follow('settings/environment');
  follow('features/multiRegion');
  follow('pages/homepage', (page) => {
    const { sections = [] }: WidgetPage = page.data() ?? {};
    for (const section of sections) follow(firstRecords(section));
  });
}

function follow(path: string, heard: (found: DocumentSnapshot) => void = () => {}): void {
  // Who reads it later hears of the failure.
  const failed = () => {};
  const list = listAt(firestore, path);
  const stop = list
    ? onSnapshot(list, () => {}, failed)
    : onSnapshot(doc(firestore, path), heard, failed);
  setTimeout(stop, settledAfter);
}
