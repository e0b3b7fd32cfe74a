import { type QueryDocumentSnapshot, doc, onSnapshot } from 'firebase/firestore';
import { firestore } from '../core/connection';
import { followList } from '../core/live-query';
import { changesPath, firstRecords, listAt, nearSections } from './page-records';
import type { WidgetPage } from './widget';

/** By then the home page stands, on a slow network too. */
const settledAfter = 20_000;

type Answer = QueryDocumentSnapshot[];

const answers = new Map<string, Answer>();

/** The store's present answer, if it came ahead: a list's documents, or the one at this path. */
export const answerAhead = (path: string): Answer | undefined => answers.get(path);

/** Asks for what the first screen shows, while most of the program is still on its way. */
export function askAhead(): void {
  follow('settings/environment', ([settings]) => {
    const code = settings?.get('DEFAULT_APP_LANG') as string | undefined;
    if (code && code !== 'en') fetchAhead(`assets/i18n/${code}.json`);
  });
  follow('features/multiRegion');
  let changes: Answer | undefined;
  // As of before the records come: what is changed afterwards has to be asked for at the next start.
  follow(changesPath, (answer) => answers.set(changesPath, (changes ??= answer)));
  follow('pages/homepage', ([page]) => {
    const { sections = [] }: WidgetPage = page?.data() ?? {};
    const lists = sections.slice(0, nearSections).map(firstRecords);
    // The next request takes only one question along, and the others wait for its answer. So the goods come first.
    const goods = lists.filter((path) => path.endsWith('/products'));
    for (const path of new Set([...goods, ...lists])) follow(path);
  });
}

/** Whoever asks for the file later finds it on its way. */
function fetchAhead(file: string): void {
  const link = { rel: 'preload', as: 'fetch', crossOrigin: 'anonymous', href: file };
  document.head.append(Object.assign(document.createElement('link'), link));
}

function follow(path: string, heard: (answer: Answer) => void = () => {}): void {
  const onAnswer = (answer: Answer) => {
    answers.set(path, answer);
    heard(answer);
  };
  // Who reads it later hears of the failure.
  const onFailure = () => {};
  const list = listAt(firestore, path);
  // Offline the phone itself answers that there is nothing. Only the server's word counts.
  const stop = list
    ? followList(list, (found) => onAnswer(found.docs), onFailure)
    : onSnapshot(
        doc(firestore, path),
        { includeMetadataChanges: true },
        (found) => {
          if (!found.metadata.fromCache) onAnswer(found.exists() ? [found] : []);
        },
        onFailure,
      );
  setTimeout(() => {
    stop();
    answers.delete(path);
  }, settledAfter);
}
