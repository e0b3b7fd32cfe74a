import { splitAddress } from './geocoded-place';

type Names = Partial<Record<string, string | [long: string, short: string]>>;

const place = (formatted_address: string, names: Names) => ({
  formatted_address,
  address_components: Object.entries(names).map(([type, name]) => {
    const [long_name, short_name] = [name].flat() as [string, string?];
    return { long_name, short_name, types: [type, 'political'] };
  }),
  geometry: { location: { lat: 0, lng: 0 } },
});

const delhi = {
  locality: 'New Delhi',
  administrative_area_level_1: ['Delhi', 'DL'],
  postal_code: '110001',
  country: ['India', 'IN'],
} satisfies Names;

it.each([
  [
    'with the state beside the pincode',
    place('12, New Delhi Road, Janpath, New Delhi, Delhi 110001, India', delhi),
    ['12, New Delhi Road, Janpath', 'New Delhi', 'Delhi', '110001', 'India'],
  ],
  [
    'without a street',
    place('New Delhi, Delhi 110001', delhi),
    ['', 'New Delhi', 'Delhi', '110001', 'India'],
  ],
  [
    'with abbreviated names',
    place('1 Market St, San Francisco, CA 94105, USA', {
      locality: ['San Francisco', 'SF'],
      administrative_area_level_1: ['California', 'CA'],
      postal_code: '94105',
      country: ['United States', 'US'],
    }),
    ['1 Market St', 'San Francisco', 'California', '94105', 'United States'],
  ],
  [
    'of a country that has post towns',
    place('5 Mill Ln, London SW1A 2AA, UK', {
      postal_town: 'London',
      administrative_area_level_1: 'England',
      postal_code: 'SW1A 2AA',
      country: ['United Kingdom', 'GB'],
    }),
    ['5 Mill Ln', 'London', 'England', 'SW1A 2AA', 'United Kingdom'],
  ],
  [
    'with only a country',
    place('Well 7, India', { country: 'India' }),
    ['Well 7', '', '', '', 'India'],
  ],
])('splits an address %s', (_, found, [address, city, state, pincode, country]) => {
  expect(splitAddress(found)).toEqual({ address, city, state, pincode, country });
});
