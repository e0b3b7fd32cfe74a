export interface AddonOption {
  name: string;
  /** For one unit of the product. */
  price: number;
}

export interface AddonSection {
  name: string;
  required?: boolean;
  /** Several of its options may be chosen. */
  multiple?: boolean;
  /** Only active sections are offered. */
  active?: boolean;
  options: AddonOption[];
}

/** What a product can be had with, `templates/{id}`. */
export interface AddonTemplate {
  sections?: AddonSection[];
}

/** What was chosen in one section. */
export interface AddonChoice {
  options: AddonOption[];
  /** How many units of the line have it; the same for the whole set. */
  quantity: number;
}

/** The choices for one unit, or for several alike. */
export type AddonSet = AddonChoice[];

/** The picker's answer. */
export interface AddonSelection {
  selectedOptions: AddonSet;
  totalPrice: number;
  /** Left without confirming. */
  closed?: boolean;
}

/** The add-ons of a cart line. Its sets' quantities add up to that of the line. */
export interface CartAddons {
  /** For all units; the line's own price is without it. */
  totalPrice: number;
  /** By position from 0, without a gap. */
  options: Record<number, AddonSet>;
}

/** What a set costs for one unit. */
export const addonSetPrice = (set: AddonSet): number =>
  set.flatMap(({ options }) => options).reduce((sum, { price }) => sum + price, 0);

/** The sets in the order in which they were chosen. */
export const addonSets = (addOns?: CartAddons): AddonSet[] => Object.values(addOns?.options ?? {});

const byPosition = (sets: AddonSet[]): CartAddons['options'] => Object.fromEntries(sets.entries());

/** Adds a new set after all others; never merged with one that holds the same. */
export function withAddonSet(
  addOns: CartAddons | undefined,
  { selectedOptions, totalPrice }: AddonSelection,
): CartAddons {
  const sets = [...addonSets(addOns), selectedOptions];
  return { totalPrice: (addOns?.totalPrice ?? 0) + totalPrice, options: byPosition(sets) };
}

/** The same choices at the prices of today. What isn't offered any more keeps its own. */
export function atTodaysPrices(
  addOns: CartAddons,
  { sections = [] }: AddonTemplate = {},
): CartAddons {
  const offered = sections.flatMap(({ options }) => options);
  const today = (chosen: AddonOption) => {
    const same = offered.filter(({ name }) => name === chosen.name);
    return same.find(({ price }) => price === chosen.price) ?? same[0] ?? chosen;
  };
  const sets = addonSets(addOns).map((set) =>
    set.map((choice) => ({ ...choice, options: choice.options.map(today) })),
  );
  const priceOf = (set: AddonSet) => addonSetPrice(set) * (set[0]?.quantity ?? 1);
  return {
    totalPrice: sets.reduce((sum, set) => sum + priceOf(set), 0),
    options: byPosition(sets),
  };
}

/** One unit more or less has the newest set. A set that no unit has any more goes. */
export function withLastSetChanged(addOns: CartAddons, by: 1 | -1): CartAddons {
  const sets = addonSets(addOns);
  const last = sets.pop() ?? [];
  const changed = last.map((choice) => ({ ...choice, quantity: choice.quantity + by }));
  if (changed.some(({ quantity }) => quantity > 0)) sets.push(changed);
  return {
    totalPrice: addOns.totalPrice + by * addonSetPrice(last),
    options: byPosition(sets),
  };
}
