import type { DatabaseSync } from 'node:sqlite';
import type { LocalHost } from './host.ts';

/** Pictures and links are stored with the server's address. Updates them if the address has changed. */
export function updateStoredUrls(
  { serverState, documents, publicAddress }: LocalHost,
  sqlite: DatabaseSync,
): void {
  const oldAddress = serverState.get('address');
  if (!oldAddress || oldAddress === publicAddress) return;
  const [oldUrl, newUrl] = [new URL(oldAddress), new URL(publicAddress)];
  const isUpwards = Number(newUrl.port) > Number(oldUrl.port);
  const statements = [
    `UPDATE documents SET data = replace(data, :from, :to), keys = replace(keys, :from, :to)
     WHERE instr(data, :from)`,
    'UPDATE search_records SET record = replace(record, :from, :to) WHERE instr(record, :from)',
  ].map((sql) => sqlite.prepare(sql));
  // The new address of one port can be the old address of another one, which then has to be replaced first.
  for (const portOffset of isUpwards ? [4, 3, 0] : [0, 3, 4]) {
    const originOf = ({ hostname, port }: URL) => `http://${hostname}:${Number(port) + portOffset}`;
    for (const statement of statements)
      statement.run({ from: originOf(oldUrl), to: originOf(newUrl) });
  }
  documents.markAllChanged();
  serverState.set('address', publicAddress);
}
