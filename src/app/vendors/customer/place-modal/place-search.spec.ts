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

async function type(text: string, event: 'input' | 'change'): Promise<void> {
  field.value = text;
  field.dispatchEvent(new Event(event));
  await new Promise((resolve) => setTimeout(resolve, 10));
}

it("shows Google's suggestions, and returns the location of the picked place", async () => {
  await type('conn', 'input');
  const { text } = suggestion.text;
  expect(Array.from(document.querySelectorAll('option'), ({ value }) => value)).toEqual([text]);
  await type(text, 'change');
  expect(picked).toHaveBeenCalledWith({ place: 'Connaught Place', lat: 28.6, lng: 77.2 });
});

it('suggests places without Google', async () => {
  document.body.replaceChildren(field);
  await suggestPlaces(field, picked, failed, '');
  expect(document.querySelectorAll('option').length).toBeGreaterThan(100);
});

it('reports an error of Google Maps only when a place is picked', async () => {
  const refusal = { error: { message: 'Wrong key.' } };
  vi.stubGlobal('fetch', async () => Response.json(refusal, { status: 403 }));
  await type('conn', 'input');
  expect(failed).not.toHaveBeenCalled();
  await type('conn', 'change');
  expect(failed).toHaveBeenCalledExactlyOnceWith(new Error('The maps refuse: Wrong key.'));
});
