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
