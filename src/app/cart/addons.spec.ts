import type { AddOns, AddonSet } from '../../../common/add-ons.ts';
import { addAddonSet, changeLastAddonSet } from './addons';

const set = (quantity: number, ...prices: number[]): AddonSet => [
  { options: prices.map((price) => ({ name: `at ${price}`, price })), quantity },
];
const first: AddOns = { totalPrice: 30, options: { 0: set(2, 10, 5) } };
const both: AddOns = { totalPrice: 37, options: { 0: set(2, 10, 5), 1: set(1, 7) } };
const newSet = { selectedOptions: set(1, 7), totalPrice: 7 };

it.each<[string, AddOns, AddOns]>([
  ['repeated', changeLastAddonSet(first, 1), { totalPrice: 45, options: { 0: set(3, 10, 5) } }],
  ['chosen anew', addAddonSet(first, newSet), both],
  ['one less of the last', changeLastAddonSet(both, -1), first],
  [
    'and one more',
    changeLastAddonSet(first, -1),
    { totalPrice: 15, options: { 0: set(1, 10, 5) } },
  ],
  ['the first', addAddonSet(undefined, newSet), { totalPrice: 7, options: { 0: set(1, 7) } }],
])('prices the add-ons of a line: %s', (_, addOns, expected) => {
  expect(addOns).toEqual(expected);
});
