import type { Product } from '../../product';
import { rememberVariantLabel, renameVariants } from './rename-variants';

const row = (weight: string, earlierLabels?: string[]) => ({
  weight,
  price: 10,
  totalQuantity: '5',
  earlierLabels,
});

/** A product whose tables say "first" and "second" about its variants. */
const shirt = (first: string, second: string): Product => ({
  prodName: 'Shirt',
  isPriceList: true,
  priceList: [row(first), row(second, ['Old'])],
  priceSlabs: {
    active: true,
    variantSlabs: {
      [first]: [{ qty: [1, 5], price: 1, mrp: 1 }],
      [second]: [{ qty: [1, 5], price: 2, mrp: 2 }],
    },
  },
  variantGroups: {
    groups: [
      { name: 'first', variants: [first] },
      { name: 'second', variants: [second] },
    ],
  },
  appointment: {
    schedules: {
      variant: [
        { name: first, maxDays: 1, schedules: [] },
        { name: second, maxDays: 2, schedules: [] },
      ],
    },
  },
});

it.each([
  ['nothing', ['S', 'M'], [undefined, ['Old']]],
  ['one variant', ['Small', 'M'], [['S'], ['Old']]],
  ['a variant for the second time', ['S', 'Medium'], [undefined, ['Old', 'M']]],
  ['a variant back to its earlier label', ['S', 'Old'], [undefined, ['M']]],
  ['a variant to what another one was called before', ['Old', 'M'], [['S'], undefined]],
  ['two variants, which swap their labels', ['M', 'S'], [undefined, ['Old']]],
])(
  "renames %s, also in the product's other tables",
  (_, [first = '', second = ''], earlierLabels) => {
    const stored = shirt('S', 'M');
    const labels = [first, second];
    const priceList = stored.priceList!.map((variant, at) => ({
      ...rememberVariantLabel(variant),
      weight: labels[at]!,
    }));
    const now = shirt(first, second);
    expect(renameVariants({ ...stored, priceList })).toEqual({
      ...now,
      priceList: now.priceList!.map((variant, at) => ({
        ...variant,
        earlierLabels: earlierLabels[at],
      })),
    });
  },
);

it("doesn't give a renamed variant what belonged to a deleted one, nor its own to a new one", () => {
  const stored = shirt('S', 'M');
  const [, medium] = stored.priceList!;
  const priceList = [{ ...rememberVariantLabel(medium!), weight: 'S' }, row('M')];
  const { priceSlabs, variantGroups } = renameVariants({ ...stored, priceList });
  expect(priceSlabs?.variantSlabs).toEqual({ S: [{ qty: [1, 5], price: 2, mrp: 2 }] });
  expect(variantGroups?.groups.map(({ variants }) => variants)).toEqual([[], ['S']]);
});
