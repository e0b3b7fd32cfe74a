import { weekdays } from '../../../common/clock.ts';
import { scheduleOf, selectableDays } from './service-request';

describe('the days offered for a service', () => {
  const monday = new Date(2026, 11, 21, 15, 30);

  it.each([
    { maxDays: 7, days: weekdays, offered: ['22', '23', '24', '25', '26', '27', '28'] },
    { maxDays: 7, days: ['Monday'], offered: ['28'] },
    { maxDays: 6, days: ['Monday'], offered: [] },
    { maxDays: 7, days: [], offered: [] },
  ])('are up to $maxDays days ahead and on these weekdays: $days', ({ maxDays, days, offered }) => {
    const found = selectableDays(scheduleOf({ schedule: { maxDays, days } }), monday);
    expect(found.map((day) => `${day.getDate()}`)).toEqual(offered);
  });
});
