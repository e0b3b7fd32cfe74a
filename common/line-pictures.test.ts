import { expect, it } from 'vitest';
import { limitPictures } from './line-pictures.ts';

it.each([
  ['keeps a few', [3, 0, 2], [3, 0, 2]],
  ['too many for a line', [25, 1], [20, 1]],
  ['too many for an order', [20, 20, 15, 1], [20, 20, 10, 0]],
])('limits the pictures of an order: %s', (_, sent, kept) => {
  const lines = sent.map((count) => ({ commentImgs: Array<string>(count).fill('picture') }));
  expect(limitPictures(lines).map(({ commentImgs }) => commentImgs.length)).toEqual(kept);
});
