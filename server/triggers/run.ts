// Runs the triggers. All hosts use this code, so that triggers behave the same everywhere.
import type { Host } from '../host.ts';
import { withReadCache } from '../read-cache.ts';
import type { Change, FileTrigger, NewFile, Trigger } from './trigger.ts';

type AnyTrigger = Trigger | FileTrigger;
type Params = Record<string, string>;

/**
 * Runs all triggers for the write of a document. Events may arrive late, twice or after those of later writes, so the document is
 * read again. Returns the first error.
 */
export async function runTriggers(
  host: Host,
  triggers: AnyTrigger[],
  event: Omit<Change, 'params' | 'after'>,
): Promise<unknown> {
  const cachedHost = withReadCache(host);
  const after = await cachedHost.db.get(event.path);
  return runEach(cachedHost, triggers, event.path, async (trigger, params) => {
    if ('on' in trigger) await trigger.run(cachedHost, { ...event, after, params });
  });
}

export const runFileTriggers = (
  host: Host,
  triggers: AnyTrigger[],
  file: NewFile,
): Promise<unknown> =>
  runEach(host, triggers, file.path, async (trigger, params) => {
    if ('onFile' in trigger) await trigger.run(host, { ...file, params });
  });

/** Runs the triggers one after the other. If one fails, the others still run. */
async function runEach(
  host: Host,
  triggers: AnyTrigger[],
  path: string,
  run: (trigger: AnyTrigger, params: Params) => Promise<void>,
): Promise<unknown> {
  let firstError: unknown;
  for (const trigger of triggers) {
    const params = paramsOf(trigger, path);
    if (!params) continue;
    try {
      await run(trigger, params);
    } catch (error) {
      host.log(error, `trigger after ${path}`);
      firstError ??= error;
    }
  }
  return firstError;
}

/** Returns the values of the placeholders, such as `uid` in `users/{uid}`, or undefined if the path doesn't match. */
export function paramsOf(trigger: AnyTrigger, path: string): Params | undefined {
  const pattern = 'on' in trigger ? trigger.on : trigger.onFile;
  if (pattern === '**') return {};
  const patternParts = pattern.split('/');
  const pathParts = path.split('/');
  if (patternParts.length !== pathParts.length) return undefined;
  const params: Params = {};
  for (const [i, name] of patternParts.entries()) {
    if (name.startsWith('{')) params[name.slice(1, -1)] = pathParts[i]!;
    else if (name !== pathParts[i]) return undefined;
  }
  return params;
}
