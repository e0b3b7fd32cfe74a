import type { RegionRecord } from '../../../common/records.ts';
import type { Moment } from '../core/language/dates';

/** The document `features/multiRegion`. */
export interface MultiRegionSettings {
  active: boolean;
  /** Customers pick their region, or it is found from the phone's position; absent counts as "pincodes". */
  regionType?: 'pincodes' | 'area';
}

export interface Region extends RegionRecord {
  /** Of the last save. */
  createdAt: Moment;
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
