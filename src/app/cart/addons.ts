import { type AddOns, type AddonSet, addonSetPrice } from '../../../common/add-ons.ts';

/** The result of the add-on picker. */
export interface AddonSelection {
  selectedOptions: AddonSet;
  totalPrice: number;
}

/** Returns the sets of add-ons in the order in which they were chosen. */
export const addonSets = (addOns?: AddOns): AddonSet[] => Object.values(addOns?.options ?? {});

/** Returns how many units of a line have add-ons. */
export const countUnitsWithAddons = (addOns?: AddOns): number =>
  addonSets(addOns).reduce((units, [choice]) => units + (choice?.quantity ?? 0), 0);

const byPosition = (sets: AddonSet[]): AddOns['options'] => Object.fromEntries(sets.entries());

/** Adds a new set after all others, even if one of them has the same add-ons. */
export function addAddonSet(
  addOns: AddOns | undefined,
  { selectedOptions, totalPrice }: AddonSelection,
): AddOns {
  const sets = [...addonSets(addOns), selectedOptions];
  return { totalPrice: (addOns?.totalPrice ?? 0) + totalPrice, options: byPosition(sets) };
}

/** Adds or removes one unit of the newest set. A set without units is removed. */
export function changeLastAddonSetQuantity(addOns: AddOns, by: 1 | -1): AddOns {
  const sets = addonSets(addOns);
  const last = sets.pop() ?? [];
  const changed = last.map((choice) => ({ ...choice, quantity: choice.quantity + by }));
  if (changed.some(({ quantity }) => quantity > 0)) sets.push(changed);
  return {
    totalPrice: addOns.totalPrice + by * addonSetPrice(last),
    options: byPosition(sets),
  };
}
