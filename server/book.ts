// What was really taken for an order, a booking or a subscription, and what went back. Clients neither read nor write it.
import type { Transaction } from './db.ts';
import { type Proof, refPath } from './gateways/proof.ts';
import type { Host } from './host.ts';
import { type Movement, prepareMoves } from './wallet.ts';

export interface Book {
  wallet?: number;
  cashback?: number;
  /** Paid through a gateway. */
  online?: number;
  /** Gone back to the customer already, of what isn't cashback. */
  refunded?: number;
  /** How often everything has been given back. What is taken afterwards counts anew. */
  round?: number;
}

/** Of a booking or a subscription: beside the books of the orders, since clients choose the ids of both. */
export function bookPath(target: string): string {
  const [collection, id] = target.split('/');
  return `ledger/${id}/${collection}/payment`;
}

/** What a customer pays from the wallet. */
type Parts = Required<Pick<Book, 'wallet' | 'cashback'>>;

export const takenInAll = ({ wallet = 0, cashback = 0, online = 0 }: Book): number =>
  wallet + cashback + online;

/** From what the book holds to what it is to hold. */
export const toHold = (
  { wallet = 0, cashback = 0 }: Book,
  wanted: Parts,
  keyOf: (purse: Movement['purse'], amount: number) => string,
  message: string,
): Movement[] => [
  {
    key: keyOf('balance', wanted.wallet),
    purse: 'balance',
    amount: wallet - wanted.wallet,
    message,
  },
  {
    key: keyOf('cashback', wanted.cashback),
    purse: 'cashback',
    amount: cashback - wanted.cashback,
    message,
  },
];

/** All that is left of what was taken, once for each round. `word` begins the movements' keys. */
export function toGiveBack(book: Book, word: string, id: string, message: string): Movement[] {
  const { wallet = 0, cashback = 0, online = 0, refunded = 0, round = 0 } = book;
  const left = wallet + online - refunded;
  return [
    {
      key: `${word}-balance-${round}-${id}`,
      purse: 'balance',
      amount: Math.max(0, left),
      message,
    },
    {
      key: `${word}-cashback-${round}-${id}`,
      purse: 'cashback',
      // What the other money didn't cover has used up cashback.
      amount: Math.max(0, cashback + Math.min(0, left)),
      message,
    },
  ];
}

/** What a gateway's payment was used for: it counts once. */
export interface Use {
  order?: string;
  wallet?: string;
  note?: string;
}

export const useOf = async (documents: Transaction, proof: Proof): Promise<Use | undefined> =>
  (await documents.get<Use>(refPath(proof)))?.data;

export function noteUse(documents: Transaction, proof: Proof, use: Use, host: Host): void {
  documents.set(refPath(proof), { ...use, createdAt: host.now() });
  if (proof.begun) documents.update(proof.begun, { isOpen: false });
}

export const RETURNED = 'Payment returned to wallet';

/** Puts a gateway's payment into the customer's wallet, once. Answers whether it is there. */
export function toWallet(
  host: Host,
  uid: string,
  proof: Proof,
  { key, message }: Pick<Movement, 'key' | 'message'>,
): Promise<boolean> {
  return host.db.transaction(async (documents) => {
    const used = await useOf(documents, proof);
    if (used) return used.wallet === uid;
    const credit: Movement = { key, purse: 'balance', amount: proof.amount, message };
    const wallet = await prepareMoves(documents, uid, [credit]);
    if (!wallet.covered) return false;
    wallet.write();
    noteUse(documents, proof, { wallet: uid }, host);
    return true;
  });
}
