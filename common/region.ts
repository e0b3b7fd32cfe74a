/** Whether goods are sold in a region, by the categories and brands that they belong to. Without a region they are everywhere. */
export function isSoldInRegion(region: string, places: { regionId?: string[] }[]): boolean {
  const regions = places.flatMap(({ regionId = [] }) => regionId);
  return regions.length === 0 || regions.includes(region);
}
