import { seed } from '../../seed/seed.ts';
import type { LocalHost } from './host.ts';
import { ownStoreName } from './store-owner.ts';

/** Deletes everything, and creates the sample store, or whatever `begin` creates. */
export async function reset(host: LocalHost, begin = seed): Promise<void> {
  await host.triggerQueue.clear();
  // If this is interrupted, the next start of the server creates the store again.
  host.serverState.set('seeded', '');
  host.documents.clear();
  host.accounts.clear();
  await host.files.clear();
  host.search.clear();
  await begin(host);
  await host.triggerQueue.waitUntilIdle();
  host.serverState.set('address', host.publicAddress);
  host.serverState.set('seeded', 'yes');
}

/**
 * Handles `npm run reset`. Deletes a store of the owner's own only if `name` is its name. Otherwise returns the name, so that the
 * script can ask for it.
 */
export async function resetToSampleStore(
  host: LocalHost,
  { name }: { name?: string },
): Promise<{ ownName?: string }> {
  const ownName = host.serverState.get('seeded') && (await ownStoreName(host.db));
  if (ownName && ownName !== name) return { ownName };
  await reset(host);
  return {};
}
