import type { Moment } from '../core/dates';

/** The document `features/multiRegion`. */
export interface MultiRegionSettings {
  active: boolean;
  /** Customers pick their region, or it is found from the phone's position; absent counts as "pincodes". */
  regionType?: 'pincodes' | 'area';
}

/** A part of the store's delivery area, `features/multiRegion/regions/{id}`. */
export interface Region {
  name: string;
  /** Only active ones are offered. */
  active: boolean;
  /** Where it delivers; everywhere without any. */
  pincodes?: number[];
  /** Of the last save. */
  createdAt: Moment;
  vendorId?: string;
}

export type StoredRegion = Region & { id: string };

/** A region as the editor saves it. */
export type EditedRegion = Required<Pick<Region, 'name' | 'active' | 'pincodes'>>;

/** The region in which a customer shops. */
export interface SelectedRegion {
  id: string;
  name: string;
  /** As typed in the region picker. */
  pincode?: number | null;
  vendorId?: string | null;
}

/** What the store says of a position. */
export interface NearestRegion {
  status: 'success' | 'failure';
  deliverable?: boolean;
  region?: { id: string; name: string; vendorId?: string };
}
