import type { Membership } from './records.ts';

/** Whether the membership is still valid. `isMember` may still be true after `endsAt`, until the record is updated. */
export const isMemberAt = (
  membership: Pick<Membership<Date>, 'endsAt' | 'isMember'> | undefined,
  now: Date,
): boolean =>
  membership?.isMember === true && !(membership.endsAt !== undefined && membership.endsAt <= now);
