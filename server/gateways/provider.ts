import type { Db, Fields } from '../db.ts';
import type { StoreFunction } from '../calls/function.ts';
import type { Gateway, GatewayPayment } from '../host.ts';
import type { Sandbox, SandboxPayment } from '../hosts/local/gateways.ts';

/** Everything that the server knows about a payment gateway. `all.ts` lists them. */
export interface GatewayDefinition<Key extends string = string> {
  /** The field that contains the payment's id in what the gateway's checkout returns. */
  reference: string;
  /** Whether a payment's id contains the id of what it pays for, so that other people can guess it. */
  isGuessable?: true;
  /** The server functions that phones call to pay with this gateway. Phones put "payments-" before these names. */
  functions?: Record<string, StoreFunction>;
  /**
   * The settings that the store's owner enters, the public key first. They are stored in `payment/{name}` or, if phones may not
   * read them, in `paymentSecrets/{name}`.
   */
  keys: Key[];
  /** Returns the real gateway, which is called over the network. */
  real(keys: Record<Key, string>, store: GatewayStore): RealGateway;
  sandbox: SandboxRules;
}

export interface GatewayStore {
  db: Db;
  /** The URL of the app, without a slash at the end. */
  publicAddress: string;
}

/** A gateway that is called over the network. It has only those methods of `Gateway` that its checkout needs. */
export interface RealGateway extends Partial<Gateway> {
  /** `order` is the id of the order that was paid, if the server has opened one and the payment has another id. */
  payment(...asked: Parameters<Gateway['payment']>): Promise<GatewayPayment & { order?: string }>;
}

/** What the customer has to pay. Without a `reference`, the payment is only created when they pay. */
export interface Bill {
  amount: number;
  currency: string;
  reference?: string;
}

/** How the payment sandbox imitates a gateway. */
export interface SandboxRules {
  /** Returns what the gateway itself would say about the payment. */
  raw: (id: string, payment: SandboxPayment) => Fields;
  /**
   * Returns what has to be paid on a checkout page that was opened with these parameters. If missing, the page's URL names an
   * order by its `reference`.
   */
  bill?: (asked: Record<string, string>, db: Db) => Promise<Bill | undefined>;
  /** Whether customers only approve the payment on the page, and the store charges them later. */
  isCapturedLater?: true;
  /** Whether the page returns nothing to the app. */
  isSilent?: true;
  /** Returns what the checkout passes to the app, if that differs from `raw`. */
  paid?: (reference: string) => object;
  refused?: (reference: string, reason: string) => object;
  /** Handles the requests that the checkout itself sends to `/sandbox/{provider}/{path}`. */
  call?: (sandbox: Sandbox, path: string[], body: Fields, db: Db) => Promise<object | undefined>;
}
