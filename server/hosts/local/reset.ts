import { seed } from '../../seed/seed.ts';
import type { LocalHost } from './host.ts';
import { ownStoreName } from './store-owner.ts';

/** Puts the sample store, or another beginning, in the place of everything that there is. */
export async function reset(host: LocalHost, begin = seed): Promise<void> {
  await host.background.clear();
  // Until all is there, the next start begins anew.
  host.notes.set('seeded', '');
  host.documents.clear();
  host.accounts.clear();
  await host.files.clear();
  host.search.clear();
  await begin(host);
  await host.background.settled();
  host.notes.set('address', host.publicAddress);
  host.notes.set('seeded', 'yes');
}

/** For `npm run reset`. A shop of somebody's own goes only with its name, which is answered until it is given. */
export async function resetSample(
  host: LocalHost,
  { name }: { name?: string },
): Promise<{ ownName?: string }> {
  const ownName = host.notes.get('seeded') && (await ownStoreName(host.db));
  if (ownName && ownName !== name) return { ownName };
  await reset(host);
  return {};
}
