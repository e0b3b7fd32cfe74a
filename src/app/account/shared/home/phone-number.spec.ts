import { phoneFieldCountries, toNationalNumber } from './phone-number';

it.each([
  ['98450 12345', '9845012345'],
  ['(98450)-12345', '9845012345'],
  ['+91 98450 12345', '9845012345'],
  ['٩٨٤٥٠١٢٣٤٥', '9845012345'],
  ['۹۸۴۵۰۱۲۳۴۵', '9845012345'],
  ['९८४५०१२३४५', '9845012345'],
  ['abc', ''],
])('reads the phone number "%s" as "%s"', (typed, number) => {
  expect(toNationalNumber(typed, '+91')).toBe(number);
});

const all = [
  { iso2: 'ae', dialCode: '971', priority: 0 },
  { iso2: 'in', dialCode: '91', priority: 0 },
  { iso2: 'ca', dialCode: '1', priority: 1 },
  { iso2: 'us', dialCode: '1', priority: 0 },
];

it.each([
  ['the store’s default country', ['in', 'ae'], 'in', '+91', 'in', ['ae', 'in']],
  ['a served country with the store’s code', ['ca', 'ae'], 'ae', '+1', 'ca', ['ae', 'ca']],
  ['the country of the code if no served one has it', [], 'in', '+971', 'ae', ['ae']],
  ['the largest country of a shared code', [], 'in', '+1', 'us', ['us']],
  ['no country for an invalid code', ['in', 'xx'], 'in', '+', '', ['in']],
])('preselects %s', (_case, served, preferred, code, first, offered) => {
  expect(phoneFieldCountries(all, served, preferred, code)).toEqual({ first, offered });
});
