import { hoursToNextBroadcast } from './broadcast-message';

const now = new Date('2026-03-05T12:00:00Z');
const hoursAgo = (hours: number) => ({ createdAt: new Date(now.getTime() - hours * 3_600_000) });

it.each([
  ['the first one', undefined, 24, 0],
  ['half an hour too early', hoursAgo(23.5), 24, 0.5],
  ['just in time', hoursAgo(24), 24, 0],
  ['long after', hoursAgo(90), 24, 0],
  ['a limit of two hours', hoursAgo(1), 2, 1],
  ['no limit set', hoursAgo(1), 0, 23],
])('returns the hours until the next broadcast: %s', (_case, newest, limit, wait) => {
  expect(hoursToNextBroadcast(newest, limit, now)).toBe(wait);
});
