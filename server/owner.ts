// What the owner of a store in the cloud orders from the own machine.
import type { Fields } from './db.ts';
import type { Host } from './host.ts';
import { read } from './records.ts';
import { ToolError, giveRole } from './roles.ts';
import type { ServiceKeys } from './services/keys.ts';
import type { Engines } from './services/search.ts';

type Records = Record<string, Fields>;

const OWNER = 'secrets/owner';

/** Writes the records that are missing, and nothing over what is there. */
export const begin = ({ db }: Pick<Host, 'db'>, records: Records): Promise<void> =>
  db.transaction(async (documents) => {
    const entries = Object.entries(records);
    const known = await Promise.all(entries.map(([path]) => documents.get(path)));
    for (const [position, [path, fields]] of entries.entries()) {
      if (!known[position]) documents.set(path, fields);
    }
  });

/** Opens the store or brings it up to date. Answers what its owner has not set up yet, a sentence each. */
export async function open(host: Host & { search: Engines }, records: Records): Promise<string[]> {
  const isNew = !(await host.db.get(OWNER));
  await begin(host, records);
  const { phoneNo: phone } = await read<{ phoneNo: string }>(host.db, OWNER);
  if (isNew && phone) {
    await giveRole(host, { phone, role: 'admin', pages: [] }).catch((error: unknown) => {
      // Whoever has not signed up yet becomes administrator by doing so.
      if (!(error instanceof ToolError)) throw error;
    });
  }
  const { maps } = await read<ServiceKeys>(host.db, 'secrets/services');
  return [
    maps ? '' : 'The maps have no key: no address is found on them, and distances are estimates.',
    await fill(host),
  ].filter(Boolean);
}

async function fill(host: Host & { search: Engines }): Promise<string> {
  try {
    if (await host.search.fill(host)) return '';
    return 'The search has no engine: goods are found by the beginning of their names only.';
  } catch (error) {
    return `The search engine could not be filled: ${(error as Error).message}`;
  }
}
