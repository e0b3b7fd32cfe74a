import { Client } from 'typesense';
import { flat } from '../search-record.ts';
import type { ServiceKeys } from './keys.ts';
import type { Engine } from './search.ts';

const DAY = 24 * 3600;

/** What phones search and filter by. All other fields are only kept. */
const FIELDS = [
  { name: 'prodName', type: 'string' },
  { name: 'sortedAt', type: 'int64' },
  { name: 'status', type: 'bool', optional: true },
  { name: 'ptype', type: 'string' },
  { name: 'vendorId', type: 'string', optional: true },
  ...['categories', 'categoryRegions', 'brandRegions'].map(
    (name) => ({ name, type: 'string[]', optional: true }) as const,
  ),
] as const;

export function typesense(
  { address, adminKey, searchKey }: ServiceKeys['typesense'],
  project: string,
): Engine {
  const { hostname, protocol, port } = new URL(address);
  const node = {
    host: hostname,
    port: Number(port || (protocol === 'http:' ? 80 : 443)),
    protocol: protocol.slice(0, -1),
  };
  const client = new Client({ nodes: [node], apiKey: adminKey, connectionTimeoutSeconds: 10 });
  const name = `${project}-products`;
  const documents = () => client.collections<{ id: string }>(name).documents();
  return {
    forPhones: { useTypesense: true, typesense: { ...node, searchOnlyKey: searchKey } },

    async prepare() {
      if (await client.collections(name).exists()) return;
      await client
        .collections()
        .create({ name, fields: [...FIELDS], default_sorting_field: 'sortedAt' });
    },

    async save(records) {
      await documents().import(records.map(flat), {
        action: 'emplace',
        dirty_values: 'coerce_or_drop',
      });
    },

    async remove(objectID) {
      await documents().delete({ filter_by: `id:=${objectID}` });
    },

    async searchKey() {
      const expires_at = Math.floor(Date.now() / 1000) + DAY;
      return client.keys().generateScopedSearchKey(searchKey, { expires_at });
    },
  };
}
