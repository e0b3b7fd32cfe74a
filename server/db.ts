// The documents as the store's own rules see them: plain values, past the access rules.
// Dates are Date, positions GeoPoint; everything else is what JSON knows.

export type Fields = Record<string, unknown>;

export interface Doc<T = Fields> {
  id: string;
  path: string;
  data: T;
}

export type Operator =
  | '=='
  | '!='
  | '<'
  | '<='
  | '>'
  | '>='
  | 'in'
  | 'array-contains'
  | 'array-contains-any';

export interface Query {
  where?: [field: string, operator: Operator, value: unknown][];
  orderBy?: [field: string, direction: 'asc' | 'desc'][];
  /** Without an order of its own: only documents behind the one with this id. */
  behind?: string;
  limit?: number;
}

/** In `set` and `update` a value may be one of the marks below; `update` takes dotted field paths. */
export interface Transaction {
  get<T = Fields>(path: string): Promise<Doc<T> | undefined>;
  query<T = Fields>(collection: string, query?: Query): Promise<Doc<T>[]>;
  set(path: string, data: Fields, how?: { merge: boolean }): void;
  /** Fails when the document is missing. */
  update(path: string, changes: Fields): void;
  delete(path: string): void;
}

export interface Db {
  get<T = Fields>(path: string): Promise<Doc<T> | undefined>;
  query<T = Fields>(collection: string, query?: Query): Promise<Doc<T>[]>;
  count(collection: string, query?: Query): Promise<number>;
  set(path: string, data: Fields, how?: { merge: boolean }): Promise<void>;
  update(path: string, changes: Fields): Promise<void>;
  delete(path: string): Promise<void>;
  /** Stores the record under a new id, and answers that id. */
  add(collection: string, data: Fields): Promise<string>;
  newId(): string;
  /** All reads and writes count together or not at all; may run the work again when somebody was faster. */
  transaction<T>(work: (documents: Transaction) => Promise<T>): Promise<T>;
}

export class GeoPoint {
  readonly latitude: number;
  readonly longitude: number;
  constructor(latitude: number, longitude: number) {
    this.latitude = latitude;
    this.longitude = longitude;
  }
}

/** A value that only the store can work out while it writes. */
export class Mark {
  readonly kind: 'increment' | 'serverTime' | 'addToList' | 'takeFromList';
  readonly value: unknown;
  constructor(kind: Mark['kind'], value?: unknown) {
    this.kind = kind;
    this.value = value;
  }
}
export const increment = (by: number) => new Mark('increment', by);
export const serverTime = () => new Mark('serverTime');
export const addToList = (...items: unknown[]) => new Mark('addToList', items);
export const takeFromList = (...items: unknown[]) => new Mark('takeFromList', items);
