import type { Membership } from './records.ts';

/** Whether the membership still runs. Its record may not say yet that it is over. */
export const isMemberAt = (
  membership: Pick<Membership<Date>, 'endsAt' | 'isMember'> | undefined,
  now: Date,
): boolean =>
  membership?.isMember === true && !(membership.endsAt !== undefined && membership.endsAt <= now);
