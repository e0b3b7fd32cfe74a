// What the store has had a provider begin, and for whom. Only such payments count, since an account there may serve other
// shops too; and a phone may never come to tell how one has ended.
import type { Transaction } from '../db.ts';
import type { ExtraCharge } from '../../common/money.ts';
import { feeField, type Purpose } from '../../common/payment.ts';
import { expectText, isId, isRecord } from '../calls/arguments.ts';
import { read } from '../records.ts';
import type { GatewayName } from './all.ts';

export interface Begun {
  mode: GatewayName;
  /** Its name at the provider. */
  ref: string;
  userId: string;
  createdAt: Date;
  /** The store hasn't heard how it has ended. */
  isOpen: boolean;
  /** Missing where it fills the wallet. */
  purpose?: Purpose;
  /** What the store asked for this way to pay then, which the customer has agreed to; null for nothing. */
  fee?: ExtraCharge | null;
}

/** As a phone names it, which could tell the same of the payment itself. */
export function purposeIn(sent: unknown): Purpose | undefined {
  if (!isRecord(sent)) return undefined;
  expectText(JSON.stringify(sent), 'The purpose', 5000);
  const { order, note }: Purpose = sent;
  if (order) return isId(order.id) ? { order } : undefined;
  return isRecord(note) ? { note } : undefined;
}

export const begunPath = (mode: string, ref: string) => `begunPayments/${mode}_${ref}`;

/** Phones name some payments themselves: nobody takes over that of another customer. */
export async function noteBegun(
  documents: Transaction,
  { mode, ref, userId, purpose }: Pick<Begun, 'mode' | 'ref' | 'userId' | 'purpose'>,
): Promise<void> {
  const path = begunPath(mode, ref);
  const known = await documents.get<Begun>(path);
  const fees = await read<Record<string, ExtraCharge>>(documents, `payment/${mode}`);
  if (known && known.data.userId !== userId) throw new Error(`${path} is somebody else's.`);
  if (!known) {
    const fee = fees[feeField(mode)] ?? null;
    const begun: Begun = { mode, ref, userId, createdAt: new Date(), isOpen: true, fee };
    documents.set(path, { ...begun, ...(purpose && { purpose }) });
  }
}
