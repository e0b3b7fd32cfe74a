import { isDeepStrictEqual } from 'node:util';
import { gatewayNames, isGateway } from '../gateways/all.ts';
import type { Reaction } from './reaction.ts';

/**
 * Notes beside the switch of each gateway which keys it still lacks, since phones can't read the secret ones. They offer only
 * gateways that lack none. A key for one gateway can change that for all: it ends the sandbox.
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
