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

const keyByPosition = (sets: AddonSet[]): AddOns['options'] => Object.fromEntries(sets.entries());

/** Adds a new set after all others, even if one of them has the same add-ons. */
export function addAddonSet(
  addOns: AddOns | undefined,
  { selectedOptions, totalPrice }: AddonSelection,
): AddOns {
  const sets = [...addonSets(addOns), selectedOptions];
  return { totalPrice: (addOns?.totalPrice ?? 0) + totalPrice, options: keyByPosition(sets) };
}

/** Adds units to the newest set, or removes units from the newest sets. A set without units is removed. */
export function changeAddonUnits(addOns: AddOns, difference: number): AddOns {
  const sets = addonSets(addOns);
  const lastSet = sets.pop() ?? [];
  const units = lastSet[0]?.quantity ?? 0;
  const unitsLeft = Math.max(0, units + difference);
  if (unitsLeft > 0) sets.push(lastSet.map((choice) => ({ ...choice, quantity: unitsLeft })));
  const totalPrice = addOns.totalPrice + (unitsLeft - units) * addonSetPrice(lastSet);
  const changedAddOns = { totalPrice, options: keyByPosition(sets) };
  const hasMoreToRemove = units + difference < 0 && sets.length > 0;
  return hasMoreToRemove ? changeAddonUnits(changedAddOns, units + difference) : changedAddOns;
}
