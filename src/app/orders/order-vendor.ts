import type { OrderVendorRecord } from '../../../common/records.ts';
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

export interface OrderVendor extends OrderVendorRecord {
  status: VendorProgress | 'partiallyCancelled';
}
