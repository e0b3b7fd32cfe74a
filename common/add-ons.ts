// The add-ons of products: what the store offers, and what a customer has chosen.
import { nonNegative } from './line-price.ts';

export interface AddonOption {
  name: string;
  /** For one unit of the product. */
  price: number;
}

export interface AddonSection {
  name: string;
  required?: boolean;
  /** Whether several of its options can be chosen. */
  multiple?: boolean;
  /** Only active sections are offered. */
  active?: boolean;
  options: AddonOption[];
}

/** The add-ons that a product offers, `templates/{id}`. */
export interface AddonTemplate {
  sections?: AddonSection[];
}

/** The options that were chosen in one section. */
export interface AddonChoice {
  /** The section's name, since two sections may offer the same option at different prices. */
  section?: string;
  options: AddonOption[];
  /** How many units of the line have these options; the same in the whole set. */
  quantity: number;
}

/** The choices in all sections, made for one or more units of a line. */
export type AddonSet = AddonChoice[];

/** The add-ons of a cart or order line. The quantities of its sets add up to the line's quantity. */
export interface AddOns {
  /** For all units together. The line's own `price` doesn't include it. */
  totalPrice: number;
  /** The chosen options. Each set has a number: 0, 1, 2 and so on, without gaps. */
  options: Record<number, AddonSet>;
}

/** Returns what a set costs for one unit. */
export const addonSetPrice = (set: AddonSet): number =>
  set.flatMap(({ options }) => options).reduce((sum, { price }) => sum + price, 0);

const isCount = (units: unknown) => Number.isInteger(units) && Number(units) > 0;

/**
 * Returns the same choices for `units` units, at current prices. Returns undefined if an option isn't offered any more, or a
 * required one is missing.
 */
export function repriceAddOns(
  chosen: Partial<AddOns> | undefined,
  { sections = [] }: AddonTemplate,
  units: number,
): AddOns | undefined {
  const offered = sections.filter(({ active }) => active);
  const sets = Object.values(chosen?.options ?? {}).filter((set) => set.length > 0);
  const mustChoose = offered.some(({ required }) => required);
  if (sets.length === 0) return mustChoose ? undefined : { totalPrice: 0, options: {} };
  const priced = sets.map((set) => repriceAddOnSet(set, offered));
  const counts = sets.map(([choice]) => choice!.quantity);
  const isForAll =
    counts.every(isCount) && counts.reduce((sum, quantity) => sum + quantity, 0) === units;
  if (!isForAll || !priced.every((set) => set !== undefined)) return undefined;
  const prices = priced.map((set, at) => addonSetPrice(set) * counts[at]!);
  return {
    totalPrice: prices.reduce((sum, price) => sum + price, 0),
    options: Object.fromEntries(priced.entries()),
  };
}

function repriceAddOnSet(set: AddonSet, offered: AddonSection[]): AddonSet | undefined {
  const [{ quantity }] = set as [AddonChoice];
  const open = [...offered];
  const found = set.map(({ section: wanted, options }): AddonChoice | undefined => {
    const names = new Set(options.map(({ name }) => name));
    const at = open.findIndex(
      ({ name, options: all }) =>
        (wanted === undefined || wanted === name) &&
        all.filter((option) => names.has(option.name)).length === names.size,
    );
    const [section] = at < 0 ? [] : open.splice(at, 1);
    if (!section || names.size === 0 || (names.size > 1 && !section.multiple)) return undefined;
    const priced = section.options
      .filter(({ name }) => names.has(name))
      .map(({ name, price }) => ({ name, price: nonNegative(price) }));
    return { section: section.name, options: priced, quantity };
  });
  const isWhole = found.every((choice) => choice !== undefined);
  return isWhole && !open.some(({ required }) => required) ? found : undefined;
}

/** Which parts of an earlier choice can't be bought any more. */
export interface StaleAddOns {
  /** Names of options that aren't offered any more; empty if only a new, required choice is missing. */
  gone: string[];
  /** The chosen add-ons that can still be bought. */
  left: AddOns;
}

export function findStaleAddOns(
  chosen: Partial<AddOns> = {},
  template: AddonTemplate,
): StaleAddOns {
  const offered = (template.sections ?? []).filter(({ active }) => active);
  const sets = Object.values(chosen.options ?? {}).filter((set) => set.length > 0);
  const isThere = (option: string, wanted?: string) =>
    offered.some(
      ({ name, options }) =>
        (wanted === undefined || wanted === name) && options.some((one) => one.name === option),
    );
  const gone = sets
    .flat()
    .flatMap(({ section, options }) =>
      options.map(({ name }) => name).filter((name) => !isThere(name, section)),
    );
  const left = sets
    .map((set) => repriceAddOns({ options: { 0: set } }, template, set[0]!.quantity))
    .filter((found) => found !== undefined);
  return {
    gone: [...new Set(gone)],
    left: {
      totalPrice: left.reduce((sum, { totalPrice }) => sum + totalPrice, 0),
      options: Object.fromEntries(left.map(({ options }) => options[0]!).entries()),
    },
  };
}
