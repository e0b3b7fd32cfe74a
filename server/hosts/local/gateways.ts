import { randomUUID } from 'node:crypto';
import type { Db } from '../../db.ts';
import { type GatewayName, gatewayDefinitions, gatewayNames } from '../../gateways/all.ts';
import type { SandboxRules } from '../../gateways/provider.ts';
import { createGateways, readGatewayKeys, realGateways } from '../../gateways/real.ts';
import type { Gateway, GatewayPayment, Host } from '../../host.ts';

/** A payment with play money, kept as `sandboxPayments/{reference}`. */
export interface SandboxPayment {
  gateway: GatewayName;
  /** In the currency's main unit, for every gateway. */
  amount: number;
  currency: string;
  status: 'open' | 'approved' | 'paid' | 'declined';
  createdAt: Date;
}

/**
 * The sandbox stands in for gateways with a sandbox key, until the owner enters a key of their own for any gateway. From then on
 * the store takes real money, and nobody may pay with play money.
 */
export function localGateways(db: Db, publicAddress: string, sandbox: Sandbox): Host['gateways'] {
  const real = realGateways(db, publicAddress);
  const isForSandbox = (key: string) => key.startsWith('sandbox');
  return createGateways(async (name) => {
    const keys = await Promise.all(gatewayNames.map((gateway) => readGatewayKeys(db, gateway)));
    const takesRealMoney = keys
      .flatMap(Object.values<string>)
      .some((key) => key && !isForSandbox(key));
    const [publicKey] = Object.values(keys[gatewayNames.indexOf(name)]!);
    return (isForSandbox(publicKey!) && !takesRealMoney ? sandbox.gateways : real)[name];
  });
}

/** What a card's only charge is called. */
const chargeOf = (card: string) => card.replace(/^src/, 'ch');

/** Stands in for the payment gateways: nothing is charged, and the answers have the gateways' own form. */
export class Sandbox {
  readonly gateways: Record<GatewayName, Gateway>;
  private readonly db: Db;
  private readonly address: string;

  /** `address` is where the sandbox's pages answer. */
  constructor(db: Db, address: string) {
    this.db = db;
    this.address = address;
    this.gateways = Object.fromEntries(
      gatewayNames.map((name) => [name, this.gateway(name)]),
    ) as Record<GatewayName, Gateway>;
  }

  async read(reference: string): Promise<SandboxPayment | undefined> {
    // References come from outside, and must not lead to other documents.
    if (!/^[\w-]{1,100}$/.test(reference)) return undefined;
    return (await this.db.get<SandboxPayment>(`sandboxPayments/${reference}`))?.data;
  }

  async answer(gateway: GatewayName, reference: string): Promise<GatewayPayment> {
    const payment = await this.read(reference);
    if (payment?.gateway !== gateway) return { paid: false, amount: 0, currency: '', raw: {} };
    const { amount, currency, status } = payment;
    return {
      paid: status === 'paid',
      amount,
      currency,
      raw: gatewayDefinitions[gateway].sandbox.raw(reference, payment),
    };
  }

  /** Keeps a payment, under its gateway's reference when it has one already. */
  async open(
    gateway: GatewayName,
    payment: Pick<SandboxPayment, 'amount' | 'currency'> & Partial<SandboxPayment>,
    reference = `${gateway}_sandbox_${randomUUID().slice(0, 13)}`,
  ): Promise<string> {
    await this.db.set(`sandboxPayments/${reference}`, {
      gateway,
      status: 'open',
      createdAt: new Date(),
      ...payment,
    });
    return reference;
  }

  async mark(reference: string, status: SandboxPayment['status']): Promise<void> {
    await this.db.update(`sandboxPayments/${reference}`, { status });
  }

  /** A card as a payment source; only whether it will be declined is kept. */
  async cardSource(declined: boolean): Promise<string> {
    const source = `src_sandbox_${randomUUID().slice(0, 13)}`;
    const status = declined ? 'declined' : 'open';
    return this.open('stripe', { amount: 0, currency: '', status }, source);
  }

  private gateway(name: GatewayName): Gateway {
    const { isCapturedLater }: SandboxRules = gatewayDefinitions[name].sandbox;
    return {
      missing: async () => [],
      payment: async (reference) => {
        const payment = isCapturedLater && (await this.read(reference));
        if (payment && payment.gateway === name && payment.status === 'approved') {
          await this.mark(reference, 'paid');
        }
        const id = chargeOf(reference);
        return { ...(await this.answer(name, id)), id };
      },
      createOrder: async ({ amount, currency, name: chosen }) => {
        // Its page opens a payment that the store has named.
        if (chosen) return { id: chosen };
        const id = await this.open(name, { amount, currency });
        return { id, page: `${this.address}/sandbox/${name}?reference=${id}` };
      },
      charge: async (token, amount, currency) => {
        const source = await this.read(token);
        // One charge for each source, however often it is asked for.
        const id = chargeOf(token);
        if (source && !(await this.read(id))) {
          const status = source.status === 'declined' ? 'declined' : 'paid';
          await this.open(name, { amount, currency, status }, id);
        }
        return { id, ...(await this.answer(name, id)) };
      },
    };
  }
}
