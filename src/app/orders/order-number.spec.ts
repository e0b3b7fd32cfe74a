import { parseOrderNumber } from './order-number';

it.each<[text: string, prefix: string, number: number | undefined]>([
  ['1014', 'ORD', 1014],
  ['#1014', 'ORD', 1014],
  ['ORD-1014', 'ORD', 1014],
  ['ord 1014', 'ORD-', 1014],
  ['\u2068ORD١٠١٤\u2069', 'ORD', 1014],
  // The prefix may consist of digits that the number contains too.
  ['001001', '00', 1001],
  ['1001', '00', 1001],
  ['INV1014', 'ORD', undefined],
  [' ', 'ORD', undefined],
])('reads "%s" as an order number with the prefix "%s": %s', (text, prefix, number) => {
  expect(parseOrderNumber(text, prefix)).toBe(number);
});
