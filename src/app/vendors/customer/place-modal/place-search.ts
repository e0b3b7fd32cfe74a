import type { UserPlace } from '../../vendor';

/** What the person picked; without a position when the map doesn't know it. */
type Picked = (place: UserPlace) => void;

/** Offers places under the field while the person types: Google's when the store has a key for them, else our own few. */
export async function offerPlaces(
  field: HTMLInputElement,
  picked: Picked,
  mapsKey: string,
): Promise<void> {
  if (mapsKey) await offerGooglePlaces(field, picked, mapsKey);
  else await offerKnownPlaces(field, picked);
}

async function offerGooglePlaces(
  field: HTMLInputElement,
  picked: Picked,
  key: string,
): Promise<void> {
  const { loadMaps } = await import('../../../core/map/google-map');
  const { places } = await loadMaps(key);
  const search = new places.Autocomplete(field, {
    fields: ['address_components', 'geometry', 'icon', 'name'],
  });
  search.addListener('place_changed', () => {
    const { name = field.value, geometry } = search.getPlace();
    picked({ place: name, ...geometry?.location?.toJSON() });
  });
}

async function offerKnownPlaces(field: HTMLInputElement, picked: Picked): Promise<void> {
  const { PLACES } = await import('../../../../../common/places.ts');
  const known = new Map(
    PLACES.map(([name, city, , , lat, lng]) => {
      const place = name === city ? name : `${name}, ${city}`;
      return [place, { place, lat, lng }];
    }),
  );
  const list = document.createElement('datalist');
  list.id = `${field.id}-known`;
  list.append(...Array.from(known.keys(), (place) => new Option(place)));
  field.after(list);
  field.setAttribute('list', list.id);
  field.addEventListener('change', () => picked(known.get(field.value) ?? { place: field.value }));
}
