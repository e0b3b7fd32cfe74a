import { afterEach, expect, it, vi } from 'vitest';
import { Channel } from './web-channel.ts';

afterEach(() => vi.useRealTimers());

it('gives a slow client time to receive its data, and closes the channel of one that has gone', () => {
  vi.useFakeTimers();
  const [quiet, slow] = [new Channel(), new Channel()];
  slow.send([{ text: 'x'.repeat(2_000_000) }]);
  const areKept = () => [quiet.keepAlive(), slow.keepAlive()];
  vi.advanceTimersByTime(50_000);
  expect(areKept()).toEqual([true, true]);
  vi.advanceTimersByTime(150_000);
  expect(areKept()).toEqual([false, true]);
  vi.advanceTimersByTime(100_000);
  expect(areKept()).toEqual([false, false]);
});
