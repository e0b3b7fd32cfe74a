import { openOutsideApp } from './browser';
import type { LatLng } from './position';

const formatLocation = (at: string | LatLng) =>
  typeof at === 'string' ? at : `${at.lat},${at.lng}`;

/** Starts turn-by-turn navigation in the phone's maps app, from `start` or from the phone's location. */
export function openDirections(destination: string | LatLng, start?: LatLng): Promise<void> {
  const route = new URLSearchParams({
    api: '1',
    destination: formatLocation(destination),
    travelmode: 'driving',
    dir_action: 'navigate',
    ...(start && { origin: formatLocation(start) }),
  });
  return openOutsideApp(`https://www.google.com/maps/dir/?${route}`);
}
