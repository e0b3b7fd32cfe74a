import { openOutside } from './browser';
import type { LatLng } from './position';

const place = (at: string | LatLng) => (typeof at === 'string' ? at : `${at.lat},${at.lng}`);

/** Turn-by-turn navigation in the phone's maps app, from `start` or from where the phone is. */
export function navigateTo(destination: string | LatLng, start?: LatLng): Promise<void> {
  const route = new URLSearchParams({
    api: '1',
    destination: place(destination),
    travelmode: 'driving',
    dir_action: 'navigate',
    ...(start && { origin: place(start) }),
  });
  return openOutside(`https://www.google.com/maps/dir/?${route}`);
}
