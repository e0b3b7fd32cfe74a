import type { SelectedRegion } from './region';

declare global {
  interface StoredValues {
    /** Where the customer shops; null when the store doesn't deliver there. */
    region: SelectedRegion | null;
    /** Whether the store has divided its area into regions. */
    regionsActive: boolean;
  }
}
