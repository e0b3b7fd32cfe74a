import { expect, it } from 'vitest';
import { findVariant } from './variant.ts';

it('finds a renamed variant by its earlier label, unless another one has that label now', () => {
  const small = { weight: '500 g', earlierLabels: ['1 kg', 'Small'] };
  const big = { weight: '1 kg' };
  const found = ['500 g', 'Small', '1 kg', '2 kg', undefined].map((label) =>
    findVariant([small, big], label),
  );
  expect(found).toEqual([small, small, big, undefined, undefined]);
  expect(findVariant(undefined, '1 kg')).toBeUndefined();
});
