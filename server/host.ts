// What the store's own rules (functions and reactions) may ask of the machine that runs them.
import type { ExtraCharge } from '../common/money.ts';
import type { PaymentPurpose } from '../common/payment.ts';
import type { Db } from './db.ts';
import type { GatewayName } from './gateways/all.ts';
import type { SearchRecord } from './search-record.ts';

export interface Host {
  db: Db;
  files: Files;
  accounts: Accounts;
  push: Push;
  gateways: Record<GatewayName, Gateway>;
  geo: Geo;
  search: Search;
  now(): Date;
  /** The store's time zone, which days and opening hours are counted in. */
  zone: string;
  /** Where people reach the app, without a slash at the end: the base of links. */
  publicAddress: string;
  /** For faults that nobody is told of otherwise. */
  log(error: unknown, where: string): void;
}

/** Who calls: the uid of a verified token, or null for a guest. */
export type Caller = { uid: string; phoneNo?: string } | null;

export interface Files {
  read(path: string): Promise<{ bytes: Uint8Array; contentType: string } | undefined>;
  /** Stores the file and answers its download address. */
  write(path: string, bytes: Uint8Array, contentType: string): Promise<string>;
  /** The download address that the client gets for the same file. */
  address(path: string): Promise<string | undefined>;
  /** Whether this is the address of a file that lies here, and no endless one. Clients may name any. */
  isOwn(address: unknown): boolean;
  delete(path: string): Promise<void>;
  /** All paths that begin with the prefix. */
  list(prefix: string): Promise<string[]>;
}

export interface Account {
  uid: string;
  phoneNo?: string;
  email?: string;
  /** By which the person signs in with an account elsewhere. */
  identities: { provider: string; subject: string }[];
  disabled: boolean;
}

export interface Accounts {
  find(uid: string): Promise<Account | undefined>;
  findByPhone(phoneNo: string): Promise<Account | undefined>;
  /** Makes the account with this uid, or leaves the one that has it as it is. */
  create(account: { uid: string; phoneNo: string }): Promise<void>;
  /** Ends the person's sign-ins too. */
  disable(uid: string): Promise<void>;
  enable(uid: string): Promise<void>;
  delete(uid: string): Promise<void>;
}

export interface Push {
  /** Answers the tokens that no longer reach a phone. */
  send(
    tokens: string[],
    notice: { title: string; body: string; data?: Record<string, string> },
  ): Promise<string[]>;
}

export interface GatewayPayment {
  paid: boolean;
  amount: number;
  currency: string;
  raw: Record<string, unknown>;
  /** What the provider calls it, where it was asked for by another name. */
  id?: string;
  /** Where the store has noted that it began, for whom, and at which fee. */
  begun?: { path: string; userId: string; fee?: ExtraCharge | null };
}

export interface Gateway {
  /** The keys that the owner has yet to set before it can take money. */
  missing(): Promise<string[]>;
  /** Charges a card once. With a `secret`, the customer's bank wants to ask the customer first. */
  charge(
    card: string,
    amount: number,
    currency: string,
    userId: string,
    purpose?: PaymentPurpose,
  ): Promise<GatewayPayment & { id: string; secret?: string }>;
  /** Opens an order at the gateway, to be paid on its page or in the checkout that takes the `token`. */
  createOrder(order: {
    amount: number;
    currency: string;
    userId: string;
    purpose?: PaymentPurpose;
    /** Where the store names the payment. */
    name?: string;
  }): Promise<{ id: string; page?: string; token?: string }>;
  /**
   * What the gateway itself says of a payment. What the customer has only agreed to is taken now, unless it is in another
   * currency than the store's.
   */
  payment(reference: string, currency: string): Promise<GatewayPayment>;
}

export interface Position {
  lat: number;
  lng: number;
}

export interface GeocodingReply {
  status: string;
  results: {
    formatted_address: string;
    address_components: { long_name: string; types: string[] }[];
    geometry: { location: Position };
  }[];
}

export interface Geo {
  find(address: string): Promise<GeocodingReply>;
  name(position: Position): Promise<GeocodingReply>;
  /** By road, in kilometres. */
  distance(from: Position, to: Position): Promise<number>;
}

export interface Search {
  /** Fields that a record lacks stay as they are. */
  save(records: SearchRecord[]): Promise<void>;
  remove(objectID: string): Promise<void>;
  /** A key that can search and nothing else. */
  searchKey(uid: string): Promise<string>;
}
