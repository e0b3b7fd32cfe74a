import { hasEndedEarly, type OrderStatus } from './order-status.ts';
import type { OrderStepVerdict } from './order-steps.ts';
import { isHandlingOwnPurchase, type Person } from './people.ts';
import type { LineRecord } from './records.ts';

/** How far a vendor has processed a line, or all of their lines in an order. */
export const vendorProgressSteps = ['notSet', 'prepared', 'dispatched', 'cancelled'] as const;
export type VendorProgress = (typeof vendorProgressSteps)[number];

/** A step that a vendor's client requests. */
export interface VendorStep {
  step: VendorProgress;
  /** The vendor's own lines by their positions, as the screen showed them. */
  lines: {
    index: number;
    quantity: number;
    seen: { id: string; status: string; unavailableQty: number };
    /** How many units the vendor can't supply. */
    missing: number;
  }[];
}

/**
 * The steps that can follow each step. "notSet" can follow itself, because vendors can report unavailable units before the
 * products are ready. Products that were handed over can't be cancelled.
 */
const nextSteps: Record<VendorProgress, readonly VendorProgress[]> = {
  notSet: ['notSet', 'prepared', 'cancelled'],
  prepared: ['dispatched'],
  dispatched: [],
  cancelled: [],
};

type Lines = Pick<LineRecord, 'vendorStatus'>[];

/** Returns how far a vendor is with an order: the status of their first line that wasn't cancelled. */
export function vendorProgressOf(products: Lines, vendor: string): VendorProgress {
  const ownLines = products.filter(({ vendorStatus }) => vendorStatus?.id === vendor);
  const openLine = ownLines.find(({ vendorStatus }) => vendorStatus!.status !== 'cancelled');
  const status = openLine?.vendorStatus?.status as VendorProgress | undefined;
  return status ?? (ownLines.length > 0 ? 'cancelled' : 'notSet');
}

/** Checks whether a vendor can take a step with their lines now, and if not, why. */
export function checkVendorStep(
  person: Person,
  order: { products: Lines; status: string; userId: string; vendorIds?: string[] },
  step: VendorProgress,
): OrderStepVerdict {
  const { uid, role } = person;
  if (role !== 'vendor' || !order.vendorIds?.includes(uid)) return 'never';
  if (isHandlingOwnPurchase(person, order.userId)) return 'own';
  if (hasEndedEarly(order)) return order.status as OrderStatus;
  const currentStep = vendorProgressOf(order.products, uid);
  if (!nextSteps[currentStep].includes(step)) return currentStep === step ? 'done' : 'lines';
  // The store may still reject the order, so the vendor has to keep the products until it is confirmed.
  if (order.status === 'Pending' && step === 'dispatched') return 'Pending';
  // The customer already has the products. The vendor can only catch up on "prepared" and "dispatched".
  const isLate = order.status === 'Delivered' && (step === 'notSet' || step === 'cancelled');
  return isLate ? 'Delivered' : 'yes';
}
