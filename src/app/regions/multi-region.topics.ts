declare global {
  interface BusTopics {
    'multi-region:getActiveStatus': [];
  }
  interface StoredValues {
    /** Where the customer shops; empty when the store doesn't deliver there. */
    region: SelectedRegion | '';
  }
}

export interface SelectedRegion {
  id: string;
  name: string;
  vendorId?: string;
}
