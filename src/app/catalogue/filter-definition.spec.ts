import {
  type AdminFilterChoice,
  type AppliedFilters,
  matchesFilters,
  mergeFilterChoices,
  noPriceLimit,
} from './filter-definition';
import type { Product } from './product';

const shirt: Product = {
  prodName: 'Shirt',
  discountedPrice: 500,
  discount: 20,
  brands: ['loom'],
  categories: ['clothing', 'shirts'],
  filters: { Material: ['Cotton', 'Linen'] },
  rating: { totalRatings: 2, average: 3.5 },
};

const choice = (name: string, ...ticked: string[]): AdminFilterChoice => ({
  id: name,
  name,
  active: false,
  values: ['Cotton', 'Wool', 'Vegan'].map((value) => ({
    value,
    isChecked: ticked.includes(value),
  })),
});

const open: AppliedFilters = {
  active: true,
  priceRange: { lower: 1, upper: noPriceLimit },
  discountRange: [0, 100],
  ratingRange: [0, 5],
  adminFilters: [choice('Material'), choice('Diet')],
};

it.each<[string, Partial<AppliedFilters>, boolean]>([
  ['nothing chosen', {}, true],
  ['its price', { priceRange: { lower: 500, upper: 500 } }, true],
  ['a lower price', { priceRange: { lower: 1, upper: 499 } }, false],
  ['a higher price', { priceRange: { lower: 501, upper: noPriceLimit } }, false],
  ['its discount', { discountRange: [20, 100] }, true],
  ['a larger discount', { discountRange: [30, 100] }, false],
  ['its rating', { ratingRange: [3, 5] }, true],
  ['a better rating', { ratingRange: [4, 5] }, false],
  ['no brand', { parentFilterObj: { type: 'brands', ids: [] } }, true],
  ['its brand among others', { parentFilterObj: { type: 'brands', ids: ['x', 'loom'] } }, true],
  ['another brand', { parentFilterObj: { type: 'brands', ids: ['x'] } }, false],
  ['one of its categories', { parentFilterObj: { type: 'categories', ids: ['shirts'] } }, true],
  ['one of its values', { adminFilters: [choice('Material', 'Wool', 'Cotton')] }, true],
  ['another value', { adminFilters: [choice('Material', 'Wool')] }, false],
  [
    'a value of each filter',
    { adminFilters: [choice('Material', 'Cotton'), choice('Diet', 'Vegan')] },
    false,
  ],
])('decides whether a shirt matches the filters: %s', (_, chosen, isShown) => {
  expect(matchesFilters(shirt, { ...open, ...chosen })).toBe(isShown);
});

it('shows products without a price unless the customer sets a price limit', () => {
  const gift: Product = { prodName: 'Gift' };
  expect(matchesFilters(gift, open)).toBe(true);
  expect(matchesFilters(gift, { ...open, priceRange: { lower: 1, upper: 100 } })).toBe(false);
});

it("keeps a product's values that the staff couldn't see when they chose others", () => {
  const before = { Season: ['Summer'], Material: ['Cotton', 'Linen'], Diet: ['Vegan'] };
  const choices = [{ ...choice('Material', 'Wool'), active: true }, choice('Diet', 'Vegan')];
  expect(mergeFilterChoices(before, choices)).toEqual({
    Season: ['Summer'],
    Material: ['Linen', 'Wool'],
  });
});
