import { isDeepStrictEqual } from 'node:util';
import { gatewayNames, isGateway } from '../gateways/all.ts';
import type { Trigger } from './trigger.ts';

/**
 * Writes into each gateway's public record which keys are still missing, because phones can't read the secret keys. Phones offer
 * only gateways with all keys. Checks all gateways after each change, because the first real key ends the sandbox for all of
 * them.
 */
const noteMissingKeys = (on: string): Trigger => ({
  on,
  async run(host, { params: { name: changedGateway } }) {
    if (!isGateway(changedGateway)) return;
    for (const name of gatewayNames) {
      const missing = await host.gateways[name].findMissingKeys();
      const publicRecord = await host.db.get<{ missing?: string[] }>(`payment/${name}`);
      if (!publicRecord || isDeepStrictEqual(publicRecord.data.missing, missing)) continue;
      await host.db.update(publicRecord.path, { missing });
    }
  },
});

export const paymentTriggers: Trigger[] = ['payment/{name}', 'paymentSecrets/{name}'].map(
  noteMissingKeys,
);
