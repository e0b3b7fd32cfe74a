import type { AddOns, AddonSet } from '../../../common/add-ons.ts';
import { addAddonSet, changeAddonUnits } from './addons';

const set = (quantity: number, ...prices: number[]): AddonSet => [
  { options: prices.map((price) => ({ name: `at ${price}`, price })), quantity },
];
const first: AddOns = { totalPrice: 30, options: { 0: set(2, 10, 5) } };
const both: AddOns = { totalPrice: 37, options: { 0: set(2, 10, 5), 1: set(1, 7) } };
const newSet = { selectedOptions: set(1, 7), totalPrice: 7 };

it.each<[string, AddOns, AddOns]>([
  [
    'one more unit with the same set',
    changeAddonUnits(first, 1),
    { totalPrice: 45, options: { 0: set(3, 10, 5) } },
  ],
  ['one more unit with a new set', addAddonSet(first, newSet), both],
  ['the only unit of the last set removed', changeAddonUnits(both, -1), first],
  [
    'one of several units removed',
    changeAddonUnits(first, -1),
    { totalPrice: 15, options: { 0: set(1, 10, 5) } },
  ],
  [
    'units of several sets removed',
    changeAddonUnits(both, -2),
    { totalPrice: 15, options: { 0: set(1, 10, 5) } },
  ],
  ['the first set', addAddonSet(undefined, newSet), { totalPrice: 7, options: { 0: set(1, 7) } }],
])('updates the price and the units of add-ons: %s', (_, addOns, expected) => {
  expect(addOns).toEqual(expected);
});
