import { calculateImageSize } from './image-upload';

it.each([
  ['AAAAAAA=', 0.005],
  ['AAAAAAAAAA==', 0.007],
  ['AAAA', 0.003],
])('returns the size in kilobytes of %s', (data, size) => {
  expect(calculateImageSize(`data:image/jpeg;base64,${data}`)).toBe(size);
});
