// Reaches the store as its owner: through the running server, or else by opening its data. `PROJECT` names one in the cloud.
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { createInterface } from 'node:readline/promises';
import { accountNumber } from '../common/phone-number.ts';
import { LocalHost } from '../server/hosts/local/host.ts';
import { OwnerError, expectKnown } from '../server/tool-error.ts';
import type { Owner } from '../server/protocol/owner.ts';
import { InUseError, StartError, hasStore, openDatabase } from '../server/database/file.ts';

export function complain(message: string): never {
  console.error(message);
  process.exit(1);
}

/** Ends the script with one sentence when it is no fault of the program. */
export function complainOf(error: unknown): never {
  if (error instanceof StartError || error instanceof OwnerError) complain(error.message);
  if (error instanceof TypeError && error.message === 'fetch failed') complain(CUT_OFF);
  throw error;
}

export const CUT_OFF = "Google can't be reached: check this computer's internet connection.";

/** Ends the script when one of the words is none of those known. */
export function expectWords(words: string[], known: string[]): void {
  try {
    expectKnown(words, known);
  } catch (error) {
    complainOf(error);
  }
}

/** Which of these words stand behind the command; all of them when none does. */
export function chosen(...known: string[]): string[] {
  const words = process.argv.slice(2);
  expectWords(words, known);
  return words.length > 0 ? words : known;
}

export async function askHere(question: string): Promise<string> {
  if (!process.stdin.isTTY) complain('This command asks questions: run it in a terminal.');
  const input = createInterface(process.stdin, process.stdout);
  // Ctrl+C is an answer too.
  const leave = () => process.exit(1);
  input.on('close', leave);
  try {
    return await input.question(question);
  } finally {
    input.off('close', leave).close();
  }
}

/** Asks again until `read` makes something of the answer. */
export async function askFor(
  ask: typeof askHere,
  question: string,
  read: (text: string) => string | Promise<string>,
): Promise<string> {
  for (;;) {
    const answer = await read((await ask(question)).trim());
    if (answer) return answer;
  }
}

export const askForNumber = (ask: typeof askHere): Promise<string> =>
  askFor(ask, 'Your phone number with country code, such as +91 90000 00009: ', (text) =>
    accountNumber(text, ''),
  );

/** Ends the script with one sentence when the order cannot be carried out. */
export const asOwner = <T>(...order: Parameters<typeof carryOut<T>>): Promise<T> =>
  carryOut(...order).catch(complainOf);

/** Where the key to a store lies: to the local server's, or to that of a cloud project. */
const ownersFile = (project?: string) =>
  join(process.env['DATA'] ?? 'data', project ? `owner.${project}` : 'owner');

/** Keeps the key to a cloud project's store, for all scripts of this machine. */
export function keepOwner(project: string, owner: Owner): void {
  const file = ownersFile(project);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, JSON.stringify(owner), { mode: 0o600 });
}

/** Undefined when this machine has no key. */
export function ownerOf(project?: string): Owner | undefined {
  const file = ownersFile(project);
  return existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as Owner) : undefined;
}

async function carryOut<T>(
  name: 'backup' | 'reset' | 'role' | 'settings',
  order: object,
  directly: (host: LocalHost) => Promise<T>,
): Promise<T> {
  const project = process.env['PROJECT'];
  if (project) {
    const owner = ownerOf(project);
    if (owner) return askServer(owner, name, order);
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
    await host.background.settled();
    sqlite.close();
    return result;
  } catch (error) {
    const owner = error instanceof InUseError && ownerOf();
    if (!owner) throw error;
    return askServer(owner, name, order);
  }
}

export async function askServer<T>(owner: Owner, name: string, order: object): Promise<T> {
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
