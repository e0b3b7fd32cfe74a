import { inject, signal } from '@angular/core';
import { type AppliedFilters, noPriceLimit } from '../../../catalogue/filter-definition';
import { Dialogs } from '../../../core/dialogs/dialogs';
import type { FiltersResult } from '../shop-filters/shop-filters.page';

const noFilters: AppliedFilters = {
  active: false,
  priceRange: { lower: 1, upper: noPriceLimit },
  discountRange: [0, 100],
  ratingRange: [0, 5],
  adminFilters: [],
};

/** The filters of a product list. */
export class ListingFilters {
  private readonly dialogs = inject(Dialogs);

  readonly applied = signal(noFilters);

  constructor(private readonly listing: { categoryId?: string; brandId?: string }) {}

  /** Lets the customer choose filters. Returns whether the list has to be loaded again. */
  async choose(): Promise<boolean> {
    const { categoryId, brandId } = this.listing;
    const { active: _, parentFilterObj, ...chosenFilters } = this.applied();
    const result = await this.dialogs.open<FiltersResult>(
      import('../shop-filters/shop-filters.page'),
      { ...chosenFilters, categoryId, brandId, appliedParentFilter: parentFilterObj },
    );
    if (!result) return false;
    if (result.clearAll) this.applied.set(noFilters);
    else {
      const { clearAll: __, parentObj, ...filters } = result;
      this.applied.set({ ...filters, active: true, parentFilterObj: parentObj });
    }
    return true;
  }
}
