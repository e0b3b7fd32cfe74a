import { expect, it } from 'vitest';
import { changeMarkerOf } from './home.ts';

it('gives phones and the server the same marker, although only phones read microseconds', () => {
  const now = new Date('2026-03-02');
  const changedAt = new Date('2026-03-01T10:00:00.526Z');
  const onServer = changeMarkerOf({ categories: changedAt }, 'categories/tools', now);
  const sameTime = { toMillis: () => changedAt.getTime() + 0.001 };
  expect(changeMarkerOf({ categories: sameTime }, 'categories/tools', now)).toBe(onServer);
});
