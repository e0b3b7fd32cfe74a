import { RequestIds } from './request-ids';

afterEach(() => vi.useRealTimers());

it('gives a request its id again while nobody knows whether it arrived', () => {
  vi.useFakeTimers({ now: 0 });
  let count = 0;
  const ids = new RequestIds(() => `id${++count}`);
  expect(ids.idFor({ tea: 1 })).toBe('id1');
  expect(ids.idFor({ tea: 1 })).toBe('id1');
  expect(ids.unanswered({ tea: 2 })).toBeUndefined();
  ids.answered();
  expect(ids.idFor({ tea: 1 })).toBe('id2');
  // The same goods in the evening are another order.
  vi.setSystemTime(8 * 60 * 60 * 1000);
  expect(ids.unanswered({ tea: 1 })).toBeUndefined();
  expect(ids.idFor({ tea: 1 })).toBe('id3');
});
