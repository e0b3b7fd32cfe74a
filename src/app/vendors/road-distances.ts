import type { LatLng } from '../core/platform/position';

/** In kilometres; nothing where no road leads. Measured by Google when the store has a key for it, else estimated. */
export async function roadDistances(
  from: LatLng,
  destinations: LatLng[],
  mapsKey: string,
): Promise<(number | undefined)[]> {
  if (!mapsKey) {
    const { roadKm } = await import('../../../common/places.ts');
    return destinations.map((to) => roadKm(from, to));
  }
  const { loadMaps } = await import('../core/map/google-map');
  const maps = await loadMaps(mapsKey);
  return new Promise((resolve, reject) => {
    const request = { origins: [from], destinations, travelMode: 'DRIVING' };
    new maps.DistanceMatrixService().getDistanceMatrix(request, (reply, status) => {
      const ways = status === 'OK' && reply?.rows[0]?.elements;
      if (ways) resolve(ways.map(({ distance }) => distance && distance.value / 1000));
      else reject(new Error(`The distances could not be measured: ${status}`));
    });
  });
}
