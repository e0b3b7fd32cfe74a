// How a host runs the reactions: with one code for all, so that they meet the same everywhere.
import type { Host } from '../host.ts';
import { withReadCache } from '../read-cache.ts';
import type { Change, FileReaction, NewFile, Reaction } from './reaction.ts';

type AnyReaction = Reaction | FileReaction;
type Params = Record<string, string>;

/**
 * Runs the reactions that wait for this document, with the document as it is by now: news of a write may come late, twice, or
 * after those of a later one. Answers the first failure.
 */
export async function runReactions(
  host: Host,
  reactions: AnyReaction[],
  news: Omit<Change, 'params' | 'after'>,
): Promise<unknown> {
  const sharing = withReadCache(host);
  const after = await sharing.db.get(news.path);
  return runEach(sharing, reactions, news.path, async (reaction, params) => {
    if ('on' in reaction) await reaction.run(sharing, { ...news, after, params });
  });
}

export const runFileReactions = (
  host: Host,
  reactions: AnyReaction[],
  file: NewFile,
): Promise<unknown> =>
  runEach(host, reactions, file.path, async (reaction, params) => {
    if ('onFile' in reaction) await reaction.run(host, { ...file, params });
  });

/** One after the other; what fails keeps no other reaction from its work. */
async function runEach(
  host: Host,
  reactions: AnyReaction[],
  path: string,
  run: (reaction: AnyReaction, params: Params) => Promise<void>,
): Promise<unknown> {
  let failure: unknown;
  for (const reaction of reactions) {
    const params = paramsOf(reaction, path);
    if (!params) continue;
    try {
      await run(reaction, params);
    } catch (error) {
      host.log(error, `reaction after ${path}`);
      failure ??= error;
    }
  }
  return failure;
}

/** The names that `users/{uid}` gives to the parts of `users/meera`; nothing when the reaction waits for something else. */
export function paramsOf(reaction: AnyReaction, path: string): Params | undefined {
  const names = ('on' in reaction ? reaction.on : reaction.onFile).split('/');
  const parts = path.split('/');
  if (names.length !== parts.length) return undefined;
  const params: Params = {};
  for (const [i, name] of names.entries()) {
    if (name.startsWith('{')) params[name.slice(1, -1)] = parts[i]!;
    else if (name !== parts[i]) return undefined;
  }
  return params;
}
