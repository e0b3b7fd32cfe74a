import type { ParcelRates } from '../../../common/parcel.ts';
import type { Moment } from '../core/dates';
import type { LatLng } from '../core/platform/position';

/** What the store offers, `features/pickDrop`. */
export interface PickDropSettings extends ParcelRates {
  active: boolean;
}

export type PickDropStatus = 'pending' | 'picked' | 'delivered' | 'cancelled';

/** What a customer says of a parcel. */
export interface NewPickDropOrder {
  pickup: { address: string; date: string; time: string } & LatLng;
  drop: { address: string } & LatLng;
  packageDetails: string;
  /** In kilograms; 0 when none was given. */
  weight: number;
  delivery: { cost: number };
}

/** A parcel that an agent fetches and brings, `features/pickDrop/orders/{id}`. */
export interface PickDropOrder extends NewPickDropOrder {
  id: string;

  // written by the store
  createdAt: Moment;
  orderId?: string;
  status: PickDropStatus;
  user: { id: string; name: string };
  delivery: { cost: number; agentId?: string };
  cancelData?: { reason: string };
}

export interface PickDropAddress {
  address: string;
  city: string;
  pincode: number | null;
  state: string;
}

/** What the address dialog answers. */
export interface PickDropMapResult {
  address: PickDropAddress;
  latLng: LatLng;
  /** For a pick-up. */
  pickupDate?: string;
  pickupTime?: string;
}
