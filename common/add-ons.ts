// What a product can be had with, and what of it was chosen.
import { nonNegative } from './line-price.ts';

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
  /** By its name: two sections may offer the same at different prices. */
  section?: string;
  options: AddonOption[];
  /** How many units of the line have it; the same for the whole set. */
  quantity: number;
}

/** The choices for one unit, or for several alike. */
export type AddonSet = AddonChoice[];

/** The add-ons of a line. Its sets' quantities add up to that of the line. */
export interface AddOns {
  /** For all units; the line's own price is without it. */
  totalPrice: number;
  /** By position from 0, without a gap. */
  options: Record<number, AddonSet>;
}

/** What a set costs for one unit. */
export const addonSetPrice = (set: AddonSet): number =>
  set.flatMap(({ options }) => options).reduce((sum, { price }) => sum + price, 0);

const isCount = (units: unknown) => Number.isInteger(units) && Number(units) > 0;

/**
 * The same choices for so many units, at the prices of now. Nothing when one of them isn't offered any more, or one that has to
 * be made is missing.
 */
export function offeredAddOns(
  chosen: Partial<AddOns> | undefined,
  { sections = [] }: AddonTemplate,
  units: number,
): AddOns | undefined {
  const offered = sections.filter(({ active }) => active);
  const sets = Object.values(chosen?.options ?? {}).filter((set) => set.length > 0);
  const mustChoose = offered.some(({ required }) => required);
  if (sets.length === 0) return mustChoose ? undefined : { totalPrice: 0, options: {} };
  const priced = sets.map((set) => offeredSet(set, offered));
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

function offeredSet(set: AddonSet, offered: AddonSection[]): AddonSet | undefined {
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

/** Of a choice that can't be had as it was made. */
export interface StaleAddOns {
  /** What isn't offered any more; nothing where something new has to be chosen. */
  gone: string[];
  /** The sets that can still be had. */
  left: AddOns;
}

export function staleAddOns(chosen: Partial<AddOns> = {}, template: AddonTemplate): StaleAddOns {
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
    .map((set) => offeredAddOns({ options: { 0: set } }, template, set[0]!.quantity))
    .filter((found) => found !== undefined);
  return {
    gone: [...new Set(gone)],
    left: {
      totalPrice: left.reduce((sum, { totalPrice }) => sum + totalPrice, 0),
      options: Object.fromEntries(left.map(({ options }) => options[0]!).entries()),
    },
  };
}
