import { openOutsideApp } from './browser';
import type { LatLng } from './position';

const formatLocation = (position: string | LatLng) =>
  typeof position === 'string' ? position : `${position.lat},${position.lng}`;

/** Starts turn-by-turn navigation in the phone's maps app, from `start` or from the phone's location. */
export function openDirections(destination: string | LatLng, start?: LatLng): Promise<void> {
  const query = new URLSearchParams({
    api: '1',
    destination: formatLocation(destination),
    travelmode: 'driving',
    dir_action: 'navigate',
    ...(start && { origin: formatLocation(start) }),
  });
  return openOutsideApp(`https://www.google.com/maps/dir/?${query}`);
}
