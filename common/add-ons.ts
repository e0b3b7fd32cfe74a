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
  chosenAddOns: Partial<AddOns> | undefined,
  { sections = [] }: AddonTemplate,
  units: number,
): AddOns | undefined {
  const offeredSections = sections.filter(({ active }) => active);
  const sets = Object.values(chosenAddOns?.options ?? {}).filter((set) => set.length > 0);
  const mustChoose = offeredSections.some(({ required }) => required);
  if (sets.length === 0) return mustChoose ? undefined : { totalPrice: 0, options: {} };
  const repricedSets = sets.map((set) => repriceAddOnSet(set, offeredSections));
  const counts = sets.map(([choice]) => choice!.quantity);
  const isForAll =
    counts.every(isCount) && counts.reduce((sum, quantity) => sum + quantity, 0) === units;
  if (!isForAll || !repricedSets.every((set) => set !== undefined)) return undefined;
  const prices = repricedSets.map((set, index) => addonSetPrice(set) * counts[index]!);
  return {
    totalPrice: prices.reduce((sum, price) => sum + price, 0),
    options: Object.fromEntries(repricedSets.entries()),
  };
}

function repriceAddOnSet(set: AddonSet, offeredSections: AddonSection[]): AddonSet | undefined {
  const [{ quantity }] = set as [AddonChoice];
  const remainingSections = [...offeredSections];
  const repricedChoices = set.map(({ section: sectionName, options }): AddonChoice | undefined => {
    const optionNames = new Set(options.map(({ name }) => name));
    const sectionIndex = remainingSections.findIndex(
      ({ name, options: offeredOptions }) =>
        (sectionName === undefined || sectionName === name) &&
        offeredOptions.filter((option) => optionNames.has(option.name)).length === optionNames.size,
    );
    const [section] = sectionIndex < 0 ? [] : remainingSections.splice(sectionIndex, 1);
    if (!section || optionNames.size === 0 || (optionNames.size > 1 && !section.multiple))
      return undefined;
    const repricedOptions = section.options
      .filter(({ name }) => optionNames.has(name))
      .map(({ name, price }) => ({ name, price: nonNegative(price) }));
    return { section: section.name, options: repricedOptions, quantity };
  });
  const isWhole = repricedChoices.every((choice) => choice !== undefined);
  return isWhole && !remainingSections.some(({ required }) => required)
    ? repricedChoices
    : undefined;
}

/** Which parts of an earlier choice can't be bought any more. */
export interface StaleAddOns {
  /** Names of options that aren't offered any more; empty if only a new, required choice is missing. */
  gone: string[];
  /** The chosen add-ons that can still be bought. */
  left: AddOns;
}

export function findStaleAddOns(
  chosenAddOns: Partial<AddOns> = {},
  template: AddonTemplate,
): StaleAddOns {
  const offeredSections = (template.sections ?? []).filter(({ active }) => active);
  const sets = Object.values(chosenAddOns.options ?? {}).filter((set) => set.length > 0);
  const isOffered = (option: string, sectionName?: string) =>
    offeredSections.some(
      ({ name, options }) =>
        (sectionName === undefined || sectionName === name) &&
        options.some((one) => one.name === option),
    );
  const staleOptions = sets
    .flat()
    .flatMap(({ section, options }) =>
      options.map(({ name }) => name).filter((name) => !isOffered(name, section)),
    );
  const remainingAddOns = sets
    .map((set) => repriceAddOns({ options: { 0: set } }, template, set[0]!.quantity))
    .filter((addOns) => addOns !== undefined);
  return {
    gone: [...new Set(staleOptions)],
    left: {
      totalPrice: remainingAddOns.reduce((sum, { totalPrice }) => sum + totalPrice, 0),
      options: Object.fromEntries(remainingAddOns.map(({ options }) => options[0]!).entries()),
    },
  };
}
