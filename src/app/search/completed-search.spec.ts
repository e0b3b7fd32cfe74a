import { completeLastWord } from './completed-search';

it.each<[typed: string, remembered: string]>([
  ['toma', 'tomatoes'],
  ['Fresh Toma', 'Fresh Tomatoes'],
  // The text is a word of its own, even if another product's name begins with it.
  ['tea', 'tea'],
  ['tomatto', 'tomatto'],
  ['toma,', 'toma,'],
  ['बास', 'बासमती'],
])('remembers a search for "%s" as "%s"', (typed, remembered) => {
  const names = ['Teapot, white', 'Fresh tomatoes', 'Assam tea 250 g', 'बासमती चावल'];
  expect(completeLastWord(typed, names)).toBe(remembered);
});
