import { expect, it } from 'vitest';
import { runWithin } from '../test-speed.ts';
import { networkOf, parseForm, parseJson } from './http.ts';

const queued = Array.from(
  { length: 1000 },
  (_, i) => `req${i}___data__=${encodeURIComponent('"ä+b=c&"')}`,
);

it('parses a form with as many messages as the SDK sends, and refuses more fields or malformed ones', () => {
  const form = ['headers=', 'count=1000', 'ofs=7', ...queued].join('&');
  expect(parseForm(form).get('req999___data__')).toBe('"ä+b=c&"');
  expect(() => parseForm(`${form}&more=1`)).toThrow('too many fields');
  expect(() => parseForm('ofs=%zz')).toThrow('malformed');
});

it.each([
  ['fields', () => parseForm('a&'.repeat(2_000_000))],
  ['lists', () => parseJson('['.repeat(4_000_000))],
  ['escape sequences', () => parseJson(`"${'\\n'.repeat(2_000_000)}"`)],
])('refuses millions of %s before parsing them takes long', async (_, read) => {
  await runWithin(500, () => expect(read).toThrow('too many'));
});

it.each([
  ['2001:db8:1:2:3:4:5:6', '2001:db8:1:2::'],
  ['2001:db8::1:2:3:4:5', '2001:db8:0:1::'],
  ['2001:db8::7', '2001:db8:0:0::'],
  ['::ffff:9.8.7.6', '::ffff:9.8.7.6'],
  ['9.8.7.6', '9.8.7.6'],
  ['', ''],
])('counts the address "%s" as "%s"', (address, network) => {
  expect(networkOf(address)).toBe(network);
});
