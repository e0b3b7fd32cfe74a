import type { Db } from '../db.ts';
import type { Gateway, GatewayPayment, Host } from '../host.ts';
import { readFields } from '../records.ts';
import { type GatewayName, gatewayDefinitions, gatewayNames } from './all.ts';
import { throttleRequest } from './throttle.ts';
import type { GatewayDefinition } from './gateway-definition.ts';

/** Returns the keys of a gateway, as far as the owner has entered them. */
export async function readGatewayKeys(db: Db, name: GatewayName): Promise<Record<string, string>> {
  const { keys }: GatewayDefinition = gatewayDefinitions[name];
  const [publicKeys, secretKeys] = await Promise.all([
    readFields<Record<string, string>>(db, `payment/${name}`),
    readFields<Record<string, string>>(db, `paymentSecrets/${name}`),
  ]);
  const fields = { ...publicKeys, ...secretKeys };
  // Copied keys often contain spaces and line breaks. An error about these would quote the key.
  return Object.fromEntries(keys.map((key) => [key, (fields[key] ?? '').replace(/[^!-~]/g, '')]));
}

const NO_PAYMENT: GatewayPayment = { paid: false, amount: 0, currency: '' };

/** Returns the real gateways, with the keys from the payment settings. Keys for the sandbox count as missing. */
export function realGateways(db: Db, publicAddress: string): Host['gateways'] {
  return createGateways(async (name) => {
    const provider: GatewayDefinition = gatewayDefinitions[name];
    const keys = await readGatewayKeys(db, name);
    const missingKeys = provider.keys.filter(
      (key) => !keys[key] || keys[key].startsWith('sandbox'),
    );
    const refuse = () => Promise.reject(new Error(`${name} can't do that: ${missingKeys.join()}`));
    const gateway = {
      findMissingKeys: async () => missingKeys,
      charge: refuse,
      createOrder: refuse,
      createPage: refuse,
      // Without keys, nobody can have paid.
      payment: async () => NO_PAYMENT,
      ...(missingKeys.length === 0 && provider.real(keys, { db, publicAddress })),
    };
    return {
      ...gateway,
      createOrder: (order) =>
        order.pageMethod ? gateway.createPage(order) : gateway.createOrder(order),
      payment: (ref, currency) =>
        throttleRequest(`${name} ${ref}`, () => gateway.payment(ref, currency)),
    };
  });
}

/** Looks the gateway up for each call, because the owner may have changed the settings. */
export function createGateways(
  findGateway: (name: GatewayName) => Promise<Gateway>,
): Host['gateways'] {
  const createGateway = (name: GatewayName): Gateway => ({
    findMissingKeys: async () => (await findGateway(name)).findMissingKeys(),
    charge: async (...args) => (await findGateway(name)).charge(...args),
    createOrder: async (...args) => (await findGateway(name)).createOrder(...args),
    payment: async (...args) => (await findGateway(name)).payment(...args),
  });
  return Object.fromEntries(
    gatewayNames.map((name) => [name, createGateway(name)]),
  ) as Host['gateways'];
}
