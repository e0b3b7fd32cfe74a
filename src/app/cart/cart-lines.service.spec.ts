import type { Product } from '../catalogue/product';
import { type CartLine, type StoredCartLine, mergeGuestCart } from './cart-line';
import { CartLinesService } from './cart-lines.service';

const lines = new CartLinesService();
const tea: Product = { prodName: 'Tea', prodPrice: 50, prodDesc: '<p>Black</p><p>and strong</p>' };
const eggs = {
  id: 'eggs',
  prodName: 'Eggs',
  productCode: 'E',
  isPriceList: true,
  variantType: 'pieces',
  priceList: [{ weight: '6', price: 10, discountedPrice: 8, totalQuantity: '0', sku: '' }],
};

it('creates a line from a product, with default values for missing fields', () => {
  expect(lines.getCartObj(tea, 'tea', 0)).toMatchObject({
    productId: 'tea',
    description: 'Black and strong',
    quantity: 1,
    price: 50,
    minQty: 1,
    maxQty: 0,
    totalQty: '',
    status: true,
    isCod: true,
    extraCharges: { charge: 0 },
  });
  expect(lines.getCartObj(tea, 'tea')).not.toHaveProperty('mrpPrice');
});

it('creates a line from a variant', () => {
  expect(lines.getPriceListCartObj(eggs, 0, 2)).toMatchObject({
    description: '6',
    price: 48,
    mrpPrice: 60,
    totalQty: '0',
    sku: '',
    pack: { weight: '6', variantType: 'pieces', price: 48, perPcPrice: 8 },
  });
});

it('adds up the available products, with the add-ons of each line once', () => {
  const line = (changes: Partial<CartLine>) => ({ ...lines.getCartObj(tea, 'tea', 2), ...changes });
  const cart = [
    line({ addOns: { totalPrice: 30, options: {} } }),
    line({ status: false }),
    line({ totalQty: '0', stopWhenNoQty: true }),
  ];
  expect(lines.getCartPrice(cart)).toBe(130);
  expect(lines.getCartPrice([line({ totalQty: '0' })])).toBe(100);
});

const inCart = (id: string, weight?: string): StoredCartLine => ({
  ...lines.getCartObj(tea, id),
  id: `${id}${weight ?? ''}`,
  pack: weight ? { weight, variantType: 'variant', price: 1 } : undefined,
});
const [a, b1, b2, b, c] = [
  inCart('a'),
  inCart('b', '1 kg'),
  inCart('b', '2 kg'),
  inCart('b'),
  inCart('c'),
];

it.each<[string, StoredCartLine[], StoredCartLine[], StoredCartLine[]]>([
  ["the customer's own lines are kept", [a, b1], [{ ...a, quantity: 9 }, b2, c], [a, b1, b2, c]],
  ['a new customer', [], [b2, a], [b2, a]],
  ['an empty guest cart', [a], [], [a]],
  ['a product whose variant is in the cart', [b1], [b], [b1]],
  ['a variant whose product is in the cart', [b], [b1], [b, b1]],
])("merges a guest's cart into the customer's own: %s", (_, own, guest, expected) => {
  expect(mergeGuestCart(own, guest)).toEqual(expected);
});
