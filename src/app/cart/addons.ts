import { type AddOns, type AddonSet, addonSetPrice } from '../../../common/add-ons.ts';

/** The picker's answer. */
export interface AddonSelection {
  selectedOptions: AddonSet;
  totalPrice: number;
}

/** The sets in the order in which they were chosen. */
export const addonSets = (addOns?: AddOns): AddonSet[] => Object.values(addOns?.options ?? {});

/** How many units of a line have any. */
export const unitsWithAddons = (addOns?: AddOns): number =>
  addonSets(addOns).reduce((units, [choice]) => units + (choice?.quantity ?? 0), 0);

const byPosition = (sets: AddonSet[]): AddOns['options'] => Object.fromEntries(sets.entries());

/** Adds a new set after all others; never merged with one that holds the same. */
export function addAddonSet(
  addOns: AddOns | undefined,
  { selectedOptions, totalPrice }: AddonSelection,
): AddOns {
  const sets = [...addonSets(addOns), selectedOptions];
  return { totalPrice: (addOns?.totalPrice ?? 0) + totalPrice, options: byPosition(sets) };
}

/** One unit more or less has the newest set. A set that no unit has any more goes. */
export function changeLastAddonSet(addOns: AddOns, by: 1 | -1): AddOns {
  const sets = addonSets(addOns);
  const last = sets.pop() ?? [];
  const changed = last.map((choice) => ({ ...choice, quantity: choice.quantity + by }));
  if (changed.some(({ quantity }) => quantity > 0)) sets.push(changed);
  return {
    totalPrice: addOns.totalPrice + by * addonSetPrice(last),
    options: byPosition(sets),
  };
}
