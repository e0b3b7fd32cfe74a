import { roadKm } from '../../common/places.ts';
import type { Geo, GeocodingReply, Position } from '../host.ts';
import type { Keys } from './keys.ts';

const PLACES = 'https://maps.googleapis.com/maps/api/geocode/json';
const ROADS = 'https://routes.googleapis.com/directions/v2:computeRoutes';

/** Google's maps. Without a key nobody knows where an address is, but distances can still be estimated. */
export function maps(keys: Keys): Geo {
  async function ask(question: Record<string, string>): Promise<GeocodingReply> {
    const { maps: key } = await keys();
    if (!key) throw new Error('The maps have no key: write it into secrets/services.');
    const answer = await fetch(
      `${PLACES}?${new URLSearchParams({ ...question, key }).toString()}`,
      {
        signal: AbortSignal.timeout(10_000),
      },
    );
    const reply = (await answer.json()) as GeocodingReply & { error_message?: string };
    const { status, results, error_message = '' } = reply;
    // It refuses in a friendly answer, such as when the key is wrong.
    if (status !== 'OK' && status !== 'ZERO_RESULTS') {
      throw new Error(`The maps don't answer: ${status} ${error_message}`);
    }
    return { status, results };
  }

  return {
    find: (address) => ask({ address }),
    name: ({ lat, lng }) => ask({ latlng: `${lat},${lng}` }),

    async distance(from, to) {
      const { maps: key } = await keys();
      if (!key) return roadKm(from, to);
      const answer = await fetch(ROADS, {
        method: 'POST',
        headers: {
          'Content-Type': 'application/json',
          'X-Goog-Api-Key': key,
          'X-Goog-FieldMask': 'routes.distanceMeters',
        },
        body: JSON.stringify({ origin: at(from), destination: at(to), travelMode: 'DRIVE' }),
        signal: AbortSignal.timeout(10_000),
      });
      const { routes, error } = (await answer.json()) as RoadsReply;
      if (error) throw new Error(`The maps tell no distance: ${error.message}`);
      // Where no road leads, a boat may. Of two equal places it leaves the distance out.
      return routes?.[0] ? (routes[0].distanceMeters ?? 0) / 1000 : roadKm(from, to);
    },
  };
}

interface RoadsReply {
  routes?: { distanceMeters?: number }[];
  error?: { message: string };
}

const at = ({ lat, lng }: Position) => ({
  location: { latLng: { latitude: lat, longitude: lng } },
});
