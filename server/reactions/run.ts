// Runs the reactions. All hosts use this code, so that reactions behave the same everywhere.
import type { Host } from '../host.ts';
import { withReadCache } from '../read-cache.ts';
import type { Change, FileReaction, NewFile, Reaction } from './reaction.ts';

type AnyReaction = Reaction | FileReaction;
type Params = Record<string, string>;

/**
 * Runs all reactions to the write of a document. Events may arrive late, twice or after those of later writes, so the document is
 * read again. Returns the first error.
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

/** Runs the reactions one after the other. If one fails, the others still run. */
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

/** Returns the values of the placeholders, such as `uid` in `users/{uid}`, or undefined if the path doesn't match. */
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
