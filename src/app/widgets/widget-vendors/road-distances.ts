import type { LatLng } from '../../core/platform/position';

/**
 * Returns distances by road in kilometres; undefined if there is no road. They come from Google if the store has a key, otherwise
 * they are estimated.
 */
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
