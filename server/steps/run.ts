// How a host runs the steps: with one code for all, so that they meet the same everywhere.
import type { Host } from '../host.ts';
import { readingOnce } from '../read-once.ts';
import type { Change, FileStep, NewFile, Step } from './step.ts';

type AnyStep = Step | FileStep;
type Params = Record<string, string>;

/**
 * Runs the steps that wait for this document, with the document as it is by now: news of a write may come late, twice, or
 * after those of a later one. Answers the first failure.
 */
export async function runSteps(
  host: Host,
  steps: AnyStep[],
  news: Omit<Change, 'params' | 'after'>,
): Promise<unknown> {
  const sharing = readingOnce(host);
  const after = await sharing.db.get(news.path);
  return runEach(sharing, steps, news.path, async (step, params) => {
    if ('on' in step) await step.run(sharing, { ...news, after, params });
  });
}

export const runFileSteps = (host: Host, steps: AnyStep[], file: NewFile): Promise<unknown> =>
  runEach(host, steps, file.path, async (step, params) => {
    if ('onFile' in step) await step.run(host, { ...file, params });
  });

/** One after the other; what fails keeps no other step from its work. */
async function runEach(
  host: Host,
  steps: AnyStep[],
  path: string,
  run: (step: AnyStep, params: Params) => Promise<void>,
): Promise<unknown> {
  let failure: unknown;
  for (const step of steps) {
    const params = paramsOf(step, path);
    if (!params) continue;
    try {
      await run(step, params);
    } catch (error) {
      host.log(error, `step after ${path}`);
      failure ??= error;
    }
  }
  return failure;
}

/** The names that `users/{uid}` gives to the parts of `users/meera`; nothing when the step waits for something else. */
export function paramsOf(step: AnyStep, path: string): Params | undefined {
  const names = ('on' in step ? step.on : step.onFile).split('/');
  const parts = path.split('/');
  if (names.length !== parts.length) return undefined;
  const params: Params = {};
  for (const [i, name] of names.entries()) {
    if (name.startsWith('{')) params[name.slice(1, -1)] = parts[i]!;
    else if (name !== parts[i]) return undefined;
  }
  return params;
}
