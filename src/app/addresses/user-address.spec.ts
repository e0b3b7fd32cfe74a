import { formatAddress } from './user-address';

// After Arabic letters, browsers would show "12345-11369" without the two marks.
it.each([
  [{ city: 'تهران', pincode: '11369-12345' }, 'تهران, \u206811369-12345\u2069'],
  [{ city: 'تهران' }, 'تهران'],
  [{ city: 'São Paulo', state: 'SP', pincode: '01310-100' }, 'São Paulo, SP 01310-100'],
])('keeps the direction of a hyphenated pincode: %o', (address, text) => {
  expect(formatAddress(address)).toBe(text);
});
