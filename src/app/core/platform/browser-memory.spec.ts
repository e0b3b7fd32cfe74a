import { readBrowserMemory, writeBrowserMemory } from './browser-memory';

it('keeps a text until the app closes if the storage is full', () => {
  writeBrowserMemory('greeting', 'Hello');
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError');
  });
  writeBrowserMemory('greeting', 'Good morning');
  full.mockRestore();
  expect(localStorage.getItem('greeting')).toBe('Hello');
  expect(readBrowserMemory('greeting')).toBe('Good morning');
});
