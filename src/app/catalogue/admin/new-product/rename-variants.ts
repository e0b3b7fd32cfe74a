import type { PriceListEntry } from '../../price-list-entry';
import type { Product } from '../../product';

/** How many earlier labels of a variant are stored. */
const MAX_EARLIER_LABELS = 20;

/** Adds the label that a variant has when the form opens to its earlier ones, so that `renameVariants` recognises the variant. */
export const rememberVariantLabel = (row: PriceListEntry): PriceListEntry => ({
  ...row,
  earlierLabels: [...(row.earlierLabels ?? []), row.weight],
});

/**
 * Completes the renaming of variants in the form: uses their new labels in the product's other tables too, and keeps the earlier
 * ones for carts, orders and bookings. A label that another variant has now isn't kept.
 */
export function renameVariants(product: Product): Product {
  const { appointment, priceList, priceSlabs, variantGroups } = product;
  if (!priceList) return product;
  const currentLabels = new Set(priceList.map(({ weight }) => weight));
  const rows = priceList.map((row) => {
    const unusedLabels = row.earlierLabels?.filter((label) => !currentLabels.has(label)) ?? [];
    const earlierLabels =
      unusedLabels.length > 0 ? unusedLabels.slice(-MAX_EARLIER_LABELS) : undefined;
    return { ...row, earlierLabels };
  });
  const newLabels = new Map(
    priceList.flatMap(({ earlierLabels, weight }) => {
      const storedLabel = earlierLabels?.at(-1) ?? weight;
      return storedLabel === weight ? [] : [[storedLabel, weight]];
    }),
  );
  const takenLabels = new Set(newLabels.values());
  const rename = (label: string) => newLabels.get(label) ?? label;
  /** Returns false if the label was that of a deleted variant, and another variant has been renamed to it. */
  const isCurrent = (label: string) => newLabels.has(label) || !takenLabels.has(label);
  const slabs = Object.entries(priceSlabs?.variantSlabs ?? {})
    .filter(([label]) => isCurrent(label))
    .map(([label, prices]) => [rename(label), prices]);
  const groups = variantGroups?.groups.map((group) => ({
    ...group,
    variants: group.variants.filter(isCurrent).map(rename),
  }));
  const variant = appointment?.schedules?.variant
    ?.filter(({ name }) => isCurrent(name))
    .map((week) => ({ ...week, name: rename(week.name) }));
  return {
    ...product,
    priceList: rows,
    ...(priceSlabs?.variantSlabs && {
      priceSlabs: { ...priceSlabs, variantSlabs: Object.fromEntries(slabs) },
    }),
    ...(groups && { variantGroups: { ...variantGroups, groups } }),
    ...(variant && {
      appointment: { ...appointment, schedules: { ...appointment?.schedules, variant } },
    }),
  };
}
