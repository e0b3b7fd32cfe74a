import type { Db, Fields } from '../db.ts';
import type { StoreFunction } from '../calls/function.ts';
import type { Gateway, GatewayPayment } from '../host.ts';
import type { Sandbox, SandboxPayment } from '../hosts/local/gateways.ts';

/** A payment provider: all that the server knows of it. `all.ts` lists them. */
export interface GatewayDefinition<Key extends string = string> {
  /** Where its checkout's answer names the payment. */
  reference: string;
  /** Its payments are named by what they are for, which others can guess. */
  isGuessable?: true;
  /** What phones call when they pay with it: `payments-` and the name. */
  functions?: Record<string, StoreFunction>;
  /** What the store's owner sets, the public key first: fields of `payment/{name}` or, where no phone may read them, `paymentSecrets/{name}`. */
  keys: Key[];
  /** The provider itself, asked over the network. */
  real(keys: Record<Key, string>, store: GatewayStore): RealGateway;
  sandbox: SandboxRules;
}

export interface GatewayStore {
  db: Db;
  /** Where people reach the app, without a slash at the end. */
  publicAddress: string;
}

/** A provider has only the steps that its checkout needs. */
export interface RealGateway extends Partial<Gateway> {
  /** With the `order` that it was paid for, where the store has opened one under another name. */
  payment(...asked: Parameters<Gateway['payment']>): Promise<GatewayPayment & { order?: string }>;
}

/** What is to be paid; without a reference the payment begins when it is paid. */
export interface Bill {
  amount: number;
  currency: string;
  reference?: string;
}

/** How the payment sandbox plays a provider. */
export interface SandboxRules {
  /** What the provider itself would say of the payment. */
  raw: (id: string, payment: SandboxPayment) => Fields;
  /** What a page is asked to take. Without this, the address names an order by its `reference`. */
  bill?: (asked: Record<string, string>, db: Db) => Promise<Bill | undefined>;
  /** The customer only agrees on the page: the store then takes the money. */
  isCapturedLater?: true;
  /** The page tells the app nothing. */
  isSilent?: true;
  /** What a checkout hands to the app, where that isn't what the provider says. */
  paid?: (reference: string) => object;
  refused?: (reference: string, reason: string) => object;
  /** What a checkout asks by itself, at `/sandbox/{provider}/{path}`. */
  call?: (sandbox: Sandbox, path: string[], body: Fields, db: Db) => Promise<object | undefined>;
}
