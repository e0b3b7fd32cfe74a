import { hasOrderedProduct } from './product-rating';

const orders = [
  { products: [{ productId: 'tea' }] },
  { products: [{ productId: 'rice' }, { productId: 'shirt-blue', parentProductId: 'shirt' }] },
];

it.each([
  ['yes, the product itself', 'rice', true],
  ['yes, this colour of it', 'shirt-blue', true],
  ['yes, one of its colours', 'shirt', true],
  ['no, only another colour', 'shirt-green', false],
  ['no, never', 'lamp', false],
])('finds out whether a customer has ordered a product: %s', (_case, productId, isBought) => {
  expect(hasOrderedProduct(productId, orders)).toBe(isBought);
});
