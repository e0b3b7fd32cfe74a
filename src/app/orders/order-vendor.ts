import type { VendorProgress } from '../../../common/vendor-step.ts';

const colors = { notSet: '', prepared: 'info', dispatched: 'good', cancelled: 'bad' };

/** What it means in colour: a class of the state badge. */
export const getVendorStatusColor = (status: VendorProgress): string => colors[status];

/** A line of a vendor's. The store's own lines have none. */
export interface VendorLineStatus {
  /** The vendor's uid. */
  id: string;
  status: VendorProgress;
  /** How many units the vendor can't supply. */
  unavailableQty: number;
}

/** The invoice of a vendor's share of an order. */
export interface VendorInvoice {
  status?: string;
  url: string;
}

/** A vendor's part in an order. The store makes the entries, the vendor's screens change `status`. */
export interface OrderVendor {
  /** The vendor's uid. */
  id: string;
  status: VendorProgress | 'partiallyCancelled';
  vendor: { name?: string; displayName?: string; phone?: string };
  invoice?: VendorInvoice;
}
