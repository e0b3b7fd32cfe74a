import { withCountryCode, withoutCountryCode } from './phone-number';

it.each([
  ['9845012345', '+919845012345', '9845012345'],
  ['+919845012345', '+919845012345', '9845012345'],
  ['+971501234567', '+971501234567', '+971501234567'],
  ['98+9145012', '98+9145012', '98+9145012'],
  ['', '', ''],
])('completes "%s" to "%s" and shows it as "%s"', (typed, stored, shown) => {
  expect(withCountryCode(typed, '+91')).toBe(stored);
  expect(withoutCountryCode(stored, '+91')).toBe(shown);
});
