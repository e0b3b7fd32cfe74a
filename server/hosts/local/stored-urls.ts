import type { DatabaseSync } from 'node:sqlite';
import type { LocalHost } from './host.ts';

/** Pictures and links are stored with the server's address. Updates them if the address has changed. */
export function updateStoredUrls(
  { serverState, documents, publicAddress }: LocalHost,
  sqlite: DatabaseSync,
): void {
  const before = serverState.get('address');
  if (!before || before === publicAddress) return;
  const [from, to] = [new URL(before), new URL(publicAddress)];
  const isUpwards = Number(to.port) > Number(from.port);
  const changes = [
    `UPDATE documents SET data = replace(data, :from, :to), keys = replace(keys, :from, :to)
     WHERE instr(data, :from)`,
    'UPDATE search_records SET record = replace(record, :from, :to) WHERE instr(record, :from)',
  ].map((sql) => sqlite.prepare(sql));
  // The new address of one port can be the old address of another one, which then has to be replaced first.
  for (const step of isUpwards ? [4, 3, 0] : [0, 3, 4]) {
    const on = ({ hostname, port }: URL) => `http://${hostname}:${Number(port) + step}`;
    for (const change of changes) change.run({ from: on(from), to: on(to) });
  }
  documents.markAllChanged();
  serverState.set('address', publicAddress);
}
