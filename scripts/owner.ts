// Runs the owner's commands in the store: through the running server, or else directly on its data. `PROJECT` names a store in
// the cloud.
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { createInterface } from 'node:readline/promises';
import { parsePhoneNumber } from '../common/phone-number.ts';
import { LocalHost } from '../server/hosts/local/host.ts';
import { OwnerError, expectAllowedValues } from '../server/owner-error.ts';
import type { OwnerAccess } from '../server/protocol/owner.ts';
import { DatabaseInUseError, StartError, hasStore, openDatabase } from '../server/database/file.ts';

export function exitWithMessage(message: string): never {
  console.error(message);
  process.exit(1);
}

/** Ends the script. If the error isn't a bug, it shows only one sentence. */
export function exitWithError(error: unknown): never {
  if (error instanceof StartError || error instanceof OwnerError) exitWithMessage(error.message);
  if (error instanceof TypeError && error.message === 'fetch failed')
    exitWithMessage(OFFLINE_MESSAGE);
  throw error;
}

export const OFFLINE_MESSAGE =
  "Google can't be reached: check this computer's internet connection.";

/** Ends the script if one of the words isn't known. */
export function exitOnUnknownArguments(words: string[], known: string[]): void {
  try {
    expectAllowedValues(words, known);
  } catch (error) {
    exitWithError(error);
  }
}

/** Returns the words after the command, which have to be known; all known words if there are none. */
export function parseArguments(...known: string[]): string[] {
  const words = process.argv.slice(2);
  exitOnUnknownArguments(words, known);
  return words.length > 0 ? words : known;
}

export async function askInTerminal(question: string): Promise<string> {
  if (!process.stdin.isTTY) exitWithMessage('This command asks questions: run it in a terminal.');
  const input = createInterface(process.stdin, process.stdout);
  // Ctrl+C closes the input without an answer.
  const leave = () => process.exit(1);
  input.on('close', leave);
  try {
    return await input.question(question);
  } finally {
    input.off('close', leave).close();
  }
}

/** Repeats the question until `read` accepts the answer. */
export async function askFor(
  ask: typeof askInTerminal,
  question: string,
  read: (text: string) => string | Promise<string>,
): Promise<string> {
  for (;;) {
    const answer = await read((await ask(question)).trim());
    if (answer) return answer;
  }
}

export const askForPhoneNumber = (ask: typeof askInTerminal): Promise<string> =>
  askFor(ask, 'Your phone number with country code, such as +91 90000 00009: ', (text) =>
    parsePhoneNumber(text, ''),
  );

/** Runs a command of the owner. If that isn't possible, ends the script with one sentence. */
export const runOwnerCommand = <T>(
  ...order: Parameters<typeof executeOwnerCommand<T>>
): Promise<T> => executeOwnerCommand(...order).catch(exitWithError);

/** The file with the owner's key, to the local server or to a cloud project's. */
const ownersFile = (project?: string) =>
  join(process.env['DATA'] ?? 'data', project ? `owner.${project}` : 'owner');

/** Saves the key to a cloud project's store, for all scripts on this machine. */
export function saveOwnerAccess(project: string, owner: OwnerAccess): void {
  const file = ownersFile(project);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, JSON.stringify(owner), { mode: 0o600 });
}

/** Returns undefined if this machine has no key. */
export function readOwnerAccess(project?: string): OwnerAccess | undefined {
  const file = ownersFile(project);
  return existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as OwnerAccess) : undefined;
}

async function executeOwnerCommand<T>(
  name: 'backup' | 'reset' | 'role' | 'settings',
  order: object,
  directly: (host: LocalHost) => Promise<T>,
): Promise<T> {
  const project = process.env['PROJECT'];
  if (project) {
    const owner = readOwnerAccess(project);
    if (owner) return sendOwnerCommand(owner, name, order);
    throw new OwnerError(
      `This computer has no key to "${project}" yet. To get one, run: npm run cloud -- ${project}`,
    );
  }
  const data = process.env['DATA'] ?? 'data';
  if (name !== 'reset' && !hasStore(data)) {
    throw new OwnerError(`There is no store in "${data}" yet. To create one, run: npm start`);
  }
  try {
    const sqlite = openDatabase(data);
    const port = process.env['PORT'] ?? '4300';
    const host = new LocalHost(sqlite, data, `http://localhost:${port}`);
    const result = await directly(host);
    await host.triggerQueue.waitUntilIdle();
    sqlite.close();
    return result;
  } catch (error) {
    const owner = error instanceof DatabaseInUseError && readOwnerAccess();
    if (!owner) throw error;
    return sendOwnerCommand(owner, name, order);
  }
}

export async function sendOwnerCommand<T>(
  owner: OwnerAccess,
  name: string,
  order: object,
): Promise<T> {
  const { address, key } = owner;
  const reply = await fetch(`${address}/${name}`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${key}` },
    body: JSON.stringify(order),
  });
  const result = (await reply.json()) as T & { message?: string };
  if (!reply.ok) {
    throw new OwnerError(
      result.message ?? "The store couldn't do this. See its log for the reason.",
    );
  }
  return result;
}
