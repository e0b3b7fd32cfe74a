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
