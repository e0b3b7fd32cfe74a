import { isDeepStrictEqual } from 'node:util';
import { gatewayNames, isGateway } from '../gateways/all.ts';
import type { Reaction } from './reaction.ts';

/**
 * Notes for each gateway which keys it still lacks, because phones can't read the secret ones. Phones offer only gateways with
 * all keys. A key for one gateway can change this for all, because it ends the sandbox.
 */
const noteMissing = (on: string): Reaction => ({
  on,
  async run(host, { params: { name: changed } }) {
    if (!isGateway(changed)) return;
    for (const name of gatewayNames) {
      const missing = await host.gateways[name].missing();
      const noted = await host.db.get<{ missing?: string[] }>(`payment/${name}`);
      if (!noted || isDeepStrictEqual(noted.data.missing, missing)) continue;
      await host.db.update(noted.path, { missing });
    }
  },
});

export const paymentReactions: Reaction[] = ['payment/{name}', 'paymentSecrets/{name}'].map(
  noteMissing,
);
