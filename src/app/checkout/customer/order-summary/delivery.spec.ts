import { instantTime } from './delivery';

it.each([
  ['half an hour', 0.5, '0.5', '30 mins'],
  ['an hour', 1, '0.5', '60 mins'],
  ['longer', 1.5, '1', '1.5 hrs'],
  ['too slow for the way', 0.5, '1', ''],
  ['no idea of the way', 2, undefined, ''],
])('promises an instant delivery: %s', (_, promised, needed, text) => {
  expect(instantTime(promised, needed)).toBe(text);
});
