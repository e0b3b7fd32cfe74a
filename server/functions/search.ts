import type { Caller, Host } from '../host.ts';
import { expectSignedIn } from '../calls/callers.ts';

/** Returns a key for the search engine that only allows searching. */
export async function getSearchKey(host: Host, _: unknown, caller: Caller) {
  const { uid } = await expectSignedIn(host, caller);
  return { key: await host.search.searchKey(uid) };
}
