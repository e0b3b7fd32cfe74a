import { createUserRecord, hidePlaceholderName, isEmail } from './user';

it.each([
  ['ann@shop.com', true],
  ['Ann.b-c_2@my-shop.co.in', true],
  ['x+shop@gmail.com', true],
  ['x@studio.info', true],
  ['x@mail.firma.online', true],
  ["o'neil_@my_shop.com", false],
  ["o'neil_@shop.com", true],
  ['jörg@bäckerei.de', true],
  ['विक्रम@दुकान.भारत', true],
  ['ann@shop.c', false],
  ['ann@shop..com', false],
  ['ann@bob@shop.com', false],
  ['Ann <ann@shop.com>', false],
  ['ann@shop', false],
  ['.ann@shop.com', false],
  ['ann..b@shop.com', false],
  ['ann@shop.com ', false],
  // Some patterns would take years to refuse this.
  [`${'a'.repeat(100)}!`, false],
])('accepts "%s" as an e-mail address: %s', (text, accepted) => {
  expect(isEmail(text)).toBe(accepted);
});

it('creates an active customer account that names who invited the customer', () => {
  const account = { name: 'Ann B', email: '', phoneNo: '+919845012345' };
  expect(createUserRecord(account, 'otp', '')).not.toHaveProperty('referrer');
  expect(createUserRecord(account, 'google', 'meera')).toMatchObject({
    lowercaseName: 'ann b',
    role: 'user',
    active: true,
    setFromUI: true,
    loginMode: 'google',
    referrer: { userId: 'meera' },
    wallet: { balance: 0, cashback: 0 },
  });
});

it('shows an empty field to users who have entered no name', () => {
  expect([
    hidePlaceholderName('user'),
    hidePlaceholderName(undefined),
    hidePlaceholderName('Ann'),
  ]).toEqual(['', '', 'Ann']);
});
