import type { OrderVendorRecord } from '../../../common/records.ts';
import type { VendorProgress } from '../../../common/vendor-step.ts';

const colors = { notSet: '', prepared: 'info', dispatched: 'good', cancelled: 'bad' };

/** Returns the CSS class that gives the badge its colour. */
export const getVendorStatusColor = (status: VendorProgress): string => colors[status];

/** How far a vendor is with their line. The store's own lines have no such status. */
export interface VendorLineStatus {
  /** The vendor's uid. */
  id: string;
  status: VendorProgress;
  /** How many units the vendor can't supply. */
  unavailableQty: number;
}

export interface OrderVendor extends OrderVendorRecord {
  status: VendorProgress | 'partiallyCancelled';
}
