import type { EditedRegion, MultiRegionSettings, SelectedRegion, StoredRegion } from './region';

declare global {
  interface BusTopics {
    'multi-region:getActiveStatus': [];
    'multi-region:publishActiveStatus': [settings: MultiRegionSettings | undefined];
    'multi-region:toggleMultiRegionActive': [active: boolean];
    'multi-region:multiRegionActiveChanged': [];

    'multi-region:getAllRegions': [];
    'multi-region:publishAllRegions': [regions: StoredRegion[]];
    'multi-region:saveRegion': [region: EditedRegion, opened?: EditedRegion];
    'multi-region:regionSaved': [];
    'multi-region:toggleRegionActive': [active: boolean, id: string];
    'multi-region:regionActiveChanged': [];
    'multi-region:deleteRegion': [id: string];
    'multi-region:regionDeleted': [];
  }
  interface StoredValues {
    /** Where the customer shops; null when the store doesn't deliver there. */
    region: SelectedRegion | null;
    /** Whether the store has divided its area into regions. */
    regionsActive: boolean;
  }
}
