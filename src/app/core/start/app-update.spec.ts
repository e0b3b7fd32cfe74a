import { isOlder } from './app-update';

it.each([
  ['1.9.0', '1.10.0', true],
  ['1.10.0', '1.9.5', false],
  ['2.0.0', '2.0.0', false],
  ['2.0', '2.0.1', true],
  ['2.0.1', '2.0', false],
])('tells whether version %s is older than %s: %s', (version, required, older) => {
  expect(isOlder(version, required)).toBe(older);
});
