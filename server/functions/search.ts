import type { Caller, Host } from '../host.ts';
import { expectSignedIn } from '../calls/callers.ts';

/** A key for the search engine that can search and nothing else. */
export async function getSearchKey(host: Host, _: unknown, caller: Caller) {
  const { uid } = await expectSignedIn(host, caller);
  return { key: await host.search.searchKey(uid) };
}
