import { roadDistances } from '../../common/google-maps.ts';
import { roadKm } from '../../common/places.ts';
import type { Geo, GeocodingReply } from '../host.ts';
import type { Keys } from './keys.ts';

const PLACES = 'https://maps.googleapis.com/maps/api/geocode/json';

/** Google Maps. Without a key, addresses can't be located, but distances can still be estimated. */
export function googleMaps(keys: Keys): Geo {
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
    // The service reports errors, such as a wrong key, in an ordinary response.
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
      const [km] = key ? await roadDistances(from, [to], key) : [];
      // If there is no road, there may be a ferry, so the distance is estimated.
      return km ?? roadKm(from, to);
    },
  };
}
