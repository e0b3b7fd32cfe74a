import { isDeepStrictEqual } from 'node:util';
import { isGateway } from '../gateways/all.ts';
import { read } from '../records.ts';
import type { Reaction } from './reaction.ts';

/** Phones can't read the secret keys: which one a provider still wants stands beside its switch. */
const noteMissing = (on: string): Reaction => ({
  on,
  async run(host, { params: { name } }) {
    if (!isGateway(name)) return;
    const path = `payment/${name}`;
    const missing = await host.gateways[name].missing();
    const noted = await read<{ missing: string[] }>(host.db, path);
    if (isDeepStrictEqual(noted.missing, missing)) return;
    await host.db.set(path, { missing }, { merge: true });
  },
});

export const paymentReactions: Reaction[] = ['payment/{name}', 'paymentSecrets/{name}'].map(
  noteMissing,
);
