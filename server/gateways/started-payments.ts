// What the store has had a provider begin, and for whom. Only such payments count, since an account there may serve other
// shops too; and a phone may never come to tell how one has ended.
import type { Transaction } from '../db.ts';
import type { ExtraCharge } from '../../common/money.ts';
import { feeField, type PaymentPurpose } from '../../common/payment.ts';
import { expectText, isId, isRecord } from '../calls/arguments.ts';
import { readFields } from '../records.ts';
import type { GatewayName } from './all.ts';

export interface StartedPayment {
  mode: GatewayName;
  /** Its name at the provider. */
  ref: string;
  userId: string;
  createdAt: Date;
  /** The store hasn't heard how it has ended. */
  isOpen: boolean;
  /** Missing where it fills the wallet. */
  purpose?: PaymentPurpose;
  /** What the store asked for this way to pay then, which the customer has agreed to; null for nothing. */
  fee?: ExtraCharge | null;
}

/** As a phone names it, which could tell the same of the payment itself. */
export function parsePurpose(sent: unknown): PaymentPurpose | undefined {
  if (!isRecord(sent)) return undefined;
  expectText(JSON.stringify(sent), 'The purpose', 5000);
  const { order, note }: PaymentPurpose = sent;
  if (order) return isId(order.id) ? { order } : undefined;
  return isRecord(note) ? { note } : undefined;
}

export const startedPaymentPath = (mode: string, ref: string) => `begunPayments/${mode}_${ref}`;

/** Phones name some payments themselves: nobody takes over that of another customer. */
export async function recordStartedPayment(
  documents: Transaction,
  { mode, ref, userId, purpose }: Pick<StartedPayment, 'mode' | 'ref' | 'userId' | 'purpose'>,
): Promise<void> {
  const path = startedPaymentPath(mode, ref);
  const known = await documents.get<StartedPayment>(path);
  const fees = await readFields<Record<string, ExtraCharge>>(documents, `payment/${mode}`);
  if (known && known.data.userId !== userId) throw new Error(`${path} is somebody else's.`);
  if (!known) {
    const fee = fees[feeField(mode)] ?? null;
    const begun: StartedPayment = { mode, ref, userId, createdAt: new Date(), isOpen: true, fee };
    documents.set(path, { ...begun, ...(purpose && { purpose }) });
  }
}
