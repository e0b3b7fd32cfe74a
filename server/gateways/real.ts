import type { Db } from '../db.ts';
import type { Gateway, GatewayPayment, Host } from '../host.ts';
import { read } from '../records.ts';
import { type GatewayName, providers } from './all.ts';
import type { Provider } from './provider.ts';

/** What the owner has set of a provider's keys. */
export async function keysOf(db: Db, name: GatewayName): Promise<Record<string, string>> {
  const { keys }: Provider = providers[name];
  const [open, secret] = await Promise.all([
    read<Record<string, string>>(db, `payment/${name}`),
    read<Record<string, string>>(db, `paymentSecrets/${name}`),
  ]);
  const fields = { ...open, ...secret };
  // Copied keys often bring a space along.
  return Object.fromEntries(keys.map((key) => [key, (fields[key] ?? '').trim()]));
}

const NOTHING: GatewayPayment = { paid: false, amount: 0, currency: '', raw: {} };

/** The payment providers themselves, with the keys from the payment settings. Those of the sandbox count as none. */
export function realGateways(db: Db, publicAddress: string): Host['gateways'] {
  return gatewaysFrom(async (name) => {
    const provider: Provider = providers[name];
    const keys = await keysOf(db, name);
    const missing = provider.keys.filter((key) => !keys[key] || keys[key].startsWith('sandbox'));
    const refuse = () => Promise.reject(new Error(`${name} can't do that: ${missing.join()}`));
    return {
      missing: async () => missing,
      charge: refuse,
      createOrder: refuse,
      // Nobody can have paid.
      payment: async () => NOTHING,
      ...(missing.length === 0 && provider.real(keys, { db, publicAddress })),
    };
  });
}

/** Asks anew each time who a gateway is: the owner may have changed the settings. */
export function gatewaysFrom(find: (name: GatewayName) => Promise<Gateway>): Host['gateways'] {
  const gateway = (name: GatewayName): Gateway => ({
    missing: async () => (await find(name)).missing(),
    charge: async (...asked) => (await find(name)).charge(...asked),
    createOrder: async (...asked) => (await find(name)).createOrder(...asked),
    payment: async (...asked) => (await find(name)).payment(...asked),
  });
  const names = Object.keys(providers) as GatewayName[];
  return Object.fromEntries(names.map((name) => [name, gateway(name)])) as Host['gateways'];
}
