import { normalizePincode } from './pincode.ts';
import type { RegionRecord } from './records.ts';

/**
 * Whether a product is sold in a region. This depends on the regions of its categories and brands; if they have none, it is sold
 * everywhere.
 */
export function isSoldInRegion(
  region: string,
  categoriesAndBrands: { regionId?: string[] }[],
): boolean {
  const regions = categoriesAndBrands.flatMap(({ regionId = [] }) => regionId);
  return regions.length === 0 || regions.includes(region);
}

/**
 * Returns a pincode as regions store it: the number at its start. "1012 AB" is in the area 1012. Returns undefined if there is no
 * number.
 */
export const regionPincodeOf = (pincode: string): number | undefined =>
  Number.parseInt(normalizePincode(pincode), 10) || undefined;

/** Whether a region delivers to a pincode. A region without pincodes delivers to all. */
export function isPincodeInRegion({ pincodes = [] }: RegionRecord, pincode = ''): boolean {
  if (pincodes.length === 0) return true;
  const regionPincode = regionPincodeOf(pincode);
  // Import tools may store texts such as "100-0001".
  const isServed = (served: number) => regionPincodeOf(String(served)) === regionPincode;
  return regionPincode !== undefined && pincodes.some(isServed);
}
