import type { LatLng } from '../../core/platform/position';

/** In kilometres; nothing where no road leads. Measured by Google when the store has a key for it, else estimated. */
export async function roadDistances(
  from: LatLng,
  destinations: LatLng[],
  mapsKey: string,
): Promise<(number | undefined)[]> {
  if (mapsKey) {
    const google = await import('../../../../common/google-maps.ts');
    return google.roadDistances(from, destinations, mapsKey);
  }
  const { roadKm } = await import('../../../../common/places.ts');
  return destinations.map((to) => roadKm(from, to));
}
