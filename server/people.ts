// Who is to be told of something, and how the store reaches them.
import { setImmediate as othersFirst } from 'node:timers/promises';
import { type Doc, takeFromList } from './db.ts';
import { isStaff, type Person } from './functions/callers.ts';
import type { Host } from './host.ts';
import type { User } from './records.ts';

export interface Notice {
  title: string;
  body: string;
  /** What the app opens on a tap. */
  link?: object;
}

export async function notify(host: Host, uid: string, notice: Notice): Promise<void> {
  const user = await host.db.get<User>(`users/${uid}`);
  if (user) await send(host, user, notice);
}

async function send(
  host: Host,
  { path, data: { deviceTokens: tokens = [] } }: Doc<User>,
  { title, body, link }: Notice,
): Promise<void> {
  if (tokens.length === 0) return;
  const data = link && { link: JSON.stringify(link) };
  const gone = await host.push.send(tokens, { title, body, data });
  if (gone.length > 0) await host.db.update(path, { deviceTokens: takeFromList(...gone) });
}

/** Administrators, and the managers who were given the page. */
export async function notifyStaff(host: Host, page: string, notice: Notice): Promise<void> {
  const people = await host.db.query<User>('users', {
    where: [['role', 'in', ['admin', 'manager']]],
  });
  for (const one of people) {
    const person: Person = { ...one.data, uid: one.id };
    if (person.active !== false && (await isStaff(host, person, page))) {
      await send(host, one, notice);
    }
  }
}

/** Customers have this role, or none yet. */
export async function customers(host: Host): Promise<string[]> {
  const users = await host.db.query<User>('users');
  return users.filter(({ data: { role = 'user' } }) => role === 'user').map(({ id }) => id);
}

/** What fails for one of many people is logged, and not kept from the others. */
export async function forEachOf<One>(
  people: One[],
  host: Host,
  run: (person: One) => Promise<void>,
): Promise<void> {
  for (const person of people) {
    await othersFirst();
    await run(person).catch((error: unknown) => host.log(error, 'one of many people'));
  }
}
