import { type Firestore, disableNetwork, enableNetwork } from 'firebase/firestore';
import { functionsUrl } from './cloud';

/** Milliseconds. */
const patience = { before: 15_000, forAnswer: 5000 };

/**
 * A line can swallow requests without ever saying so, and the database's client would wait for minutes. While somebody waits,
 * this looks whether the line still carries anything; else what was to be read fails, or comes from what the phone remembers.
 * Answers how to end it.
 */
export function watchConnection(db: Firestore): () => void {
  const look = async () => {
    const signal = AbortSignal.timeout(patience.forAnswer);
    try {
      // Any answer will do, also a refusal. Then the work just takes long.
      await fetch(functionsUrl, { mode: 'no-cors', cache: 'no-store', signal });
    } catch {
      await disableNetwork(db);
      await enableNetwork(db);
    }
  };
  const clock = setInterval(() => void look(), patience.before);
  return () => clearInterval(clock);
}
