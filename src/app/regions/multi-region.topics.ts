import type { SelectedRegion } from './region';

declare global {
  interface StoredValues {
    /** The customer's region; null if the store doesn't deliver to their location. */
    region: SelectedRegion | null;
    /** Whether the store uses regions. */
    regionsActive: boolean;
  }
}
