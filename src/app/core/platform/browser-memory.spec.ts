import { remember, remembered } from './browser-memory';

it('a phone whose storage is full knows a text until the app closes', () => {
  remember('greeting', 'Hello');
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError');
  });
  remember('greeting', 'Good morning');
  full.mockRestore();
  expect(localStorage.getItem('greeting')).toBe('Hello');
  expect(remembered('greeting')).toBe('Good morning');
});
