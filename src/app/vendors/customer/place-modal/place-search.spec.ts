import { suggestPlaces } from './place-search';

/** A suggestion in the format that Google documents. */
const suggestion = {
  placeId: 'cp',
  text: { text: 'Connaught Place, New Delhi' },
  structuredFormat: { mainText: { text: 'Connaught Place' } },
};
const answers: [address: RegExp, answer: object][] = [
  [/places:autocomplete$/, { suggestions: [{ placePrediction: suggestion }] }],
  [/places\/cp\?sessionToken=/, { location: { latitude: 28.6, longitude: 77.2 } }],
];

const picked = vi.fn();
const failed = vi.fn();
let field: HTMLInputElement;

beforeEach(async () => {
  vi.clearAllMocks();
  vi.stubGlobal('fetch', async (address: string) => {
    const found = answers.find(([known]) => known.test(address))!;
    return Response.json(found[1]);
  });
  field = document.createElement('input');
  document.body.replaceChildren(field);
  await suggestPlaces(field, picked, failed, 'K');
});

function type(text: string, event: 'input' | 'change'): void {
  field.value = text;
  field.dispatchEvent(new Event(event));
}

it("shows Google's suggestions, and returns the location of the picked place", async () => {
  const suggested = () => Array.from(document.querySelectorAll('option'), ({ value }) => value);
  const { text } = suggestion.text;
  type('conn', 'input');
  await expect.poll(suggested).toEqual([text]);
  type(text, 'change');
  const place = { place: 'Connaught Place', lat: 28.6, lng: 77.2 };
  await expect.poll(() => picked.mock.calls).toEqual([[place]]);
});

it('suggests places without Google', async () => {
  document.body.replaceChildren(field);
  await suggestPlaces(field, picked, failed, '');
  expect(document.querySelectorAll('option').length).toBeGreaterThan(100);
  type('jaipur ', 'change');
  const jaipur = { place: 'Jaipur', lat: 26.9124, lng: 75.7873 };
  await expect.poll(() => picked.mock.calls).toContainEqual([jaipur]);
});

it('reports an error of Google Maps only when a place is picked', async () => {
  const refusal = { error: { message: 'Wrong key.' } };
  vi.stubGlobal('fetch', async () => Response.json(refusal, { status: 403 }));
  type('conn', 'input');
  await new Promise((resolve) => setTimeout(resolve, 10));
  expect(failed).not.toHaveBeenCalled();
  type('conn', 'change');
  await expect.poll(() => failed.mock.calls).toEqual([[new Error('The maps refuse: Wrong key.')]]);
});
