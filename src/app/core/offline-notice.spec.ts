import { keepOfflineNotice } from './offline-notice';

it('a phone whose storage is full starts all the same', () => {
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError');
  });
  expect(() => keepOfflineNotice('No connection')).not.toThrow();
  expect(full).toHaveBeenCalled();
  full.mockRestore();
});
