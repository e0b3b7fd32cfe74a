// The reactions as functions that Cloud Firestore calls after each write.
import {
  type Change,
  type DocumentSnapshot,
  type FirestoreAuthEvent,
  onDocumentWrittenWithAuthContext,
} from 'firebase-functions/v2/firestore';
import type { Host } from '../../host.ts';
import { runReactions } from '../../reactions/run.ts';
import type { Reaction } from '../../reactions/reaction.ts';
import { createQueues } from '../../queue.ts';
import { docFrom } from './db.ts';

const HOUR = 3_600_000;

/**
 * What fails comes again, but not for ever: news that no reaction can handle would keep the others from their work all day.
 * All are tried at least once: a message to every customer alone can make the queue longer than an hour.
 */
export function retryForAnHour(failure: unknown, { time }: { time: string }): void {
  if (failure && Date.now() - Date.parse(time) < HOUR) throw failure;
}

export type WriteEvent = FirestoreAuthEvent<Change<DocumentSnapshot> | undefined>;
export type FindWriter = (event: WriteEvent) => Promise<string | undefined>;

/** One function for each kind of document, by its name. What takes long has one of its own. */
export function writeTriggers(host: () => Host, reactions: Reaction[], writer: FindWriter) {
  const groups = Object.entries(Object.groupBy(reactions, nameOf)) as [string, Reaction[]][];
  return Object.fromEntries(
    groups.map(([name, group]) => [name, writeTrigger(host, group, writer)]),
  );
}

/** `productsOptions` for `products/{id}/options/{oid}`. */
function nameOf({ on, isLong }: Reaction): string {
  const words = on.split('/').filter((part) => !part.startsWith('{'));
  return [...words, ...(isLong ? ['long'] : [])]
    .map((word, at) => (at > 0 ? word[0]!.toUpperCase() + word.slice(1) : word))
    .join('');
}

function writeTrigger(host: () => Host, group: Reaction[], writer: FindWriter) {
  const [{ on: document, isLong }] = group as [Reaction];
  // The writes of one document always take turns, those of a whole kind unless all its reactions are parallel.
  const inTurn = createQueues();
  const isParallel = group.every((reaction) => reaction.isParallel);
  // How many writes the machine gets at once. Drawing papers takes memory.
  const concurrency = isLong ? 8 : 80;
  const options = { document, concurrency, retry: true, timeoutSeconds: 540 };
  return onDocumentWrittenWithAuthContext(options, (event) =>
    inTurn([isParallel ? event.document : ''], async () =>
      follow(host(), group, event, await writer(event)),
    ),
  );
}

async function follow(
  host: Host,
  group: Reaction[],
  event: WriteEvent,
  by: string | undefined,
): Promise<void> {
  const { document: path, data } = event;
  const failure = await runReactions(host, group, {
    path,
    before: data && docFrom(data.before),
    written: data && docFrom(data.after),
    at: new Date(event.time),
    by,
  });
  retryForAnHour(failure, event);
}

/**
 * A person's uid, or undefined for the store itself, whom the reactions trust most: the store and its owner's console have
 * rights of their own in the project, and are named by an e-mail address. Whoever has no name is a guest.
 */
export const writerOf: FindWriter = async ({ authId = '', authType }) =>
  authType === 'service_account' || authId.includes('@') ? undefined : authId || 'guest';
