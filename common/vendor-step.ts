import { hasEndedEarly, type OrderStatus } from './order-status.ts';
import type { OrderStepCheck } from './order-steps.ts';
import { isOwnCustomer, type Person } from './people.ts';
import type { LineRecord } from './records.ts';

/** How far a vendor is with a line, or with all its lines of an order. */
export const vendorProgress = ['notSet', 'prepared', 'dispatched', 'cancelled'] as const;
export type VendorProgress = (typeof vendorProgress)[number];

/** What a vendor's client asks of the store. */
export interface VendorStep {
  step: VendorProgress;
  /** The vendor's own lines by their positions, as the screen showed them. */
  lines: {
    index: number;
    quantity: number;
    seen: { id: string; status: string; unavailableQty: number };
    /** How many units the vendor can't supply by now. */
    missing: number;
  }[];
}

/** "notSet" twice: what is missing can be said before the goods are ready. What is handed over can't be called off. */
const nextSteps: Record<VendorProgress, readonly VendorProgress[]> = {
  notSet: ['notSet', 'prepared', 'cancelled'],
  prepared: ['dispatched'],
  dispatched: [],
  cancelled: [],
};

type Lines = Pick<LineRecord, 'vendorStatus'>[];

/** How far a vendor is with an order: as far as with the first line that wasn't cancelled. */
export function vendorProgressOf(products: Lines, vendor: string): VendorProgress {
  const own = products.filter(({ vendorStatus }) => vendorStatus?.id === vendor);
  const open = own.find(({ vendorStatus }) => vendorStatus!.status !== 'cancelled');
  const status = open?.vendorStatus?.status as VendorProgress | undefined;
  return status ?? (own.length > 0 ? 'cancelled' : 'notSet');
}

/** Whether this vendor can take the step with the own lines as they stand, and if not, why. */
export function checkVendorStep(
  person: Person,
  order: { products: Lines; status: string; userId: string; vendorIds?: string[] },
  step: VendorProgress,
): OrderStepCheck {
  const { uid, role } = person;
  if (role !== 'vendor' || !order.vendorIds?.includes(uid)) return 'never';
  if (isOwnCustomer(person, order.userId)) return 'own';
  if (hasEndedEarly(order)) return order.status as OrderStatus;
  const now = vendorProgressOf(order.products, uid);
  if (!nextSteps[now].includes(step)) return now === step ? 'done' : 'lines';
  // The customer has the goods: now they can only be noted as sent.
  const isLate = order.status === 'Delivered' && (step === 'notSet' || step === 'cancelled');
  return isLate ? 'Delivered' : 'yes';
}
