import { hasOrderedProduct } from './product-rating';

const orders = [
  { products: [{ productId: 'tea' }] },
  { products: [{ productId: 'rice' }, { productId: 'shirt-blue', parentProductId: 'shirt' }] },
];

it.each([
  ['a product', 'rice', true],
  ['the colour that was bought', 'shirt-blue', true],
  ['the product whose colour was bought', 'shirt', true],
  ['another colour', 'shirt-green', false],
  ['a product that was never bought', 'lamp', false],
])('lets a buyer rate %s or not', (_case, productId, isBought) => {
  expect(hasOrderedProduct(productId, orders)).toBe(isBought);
});
