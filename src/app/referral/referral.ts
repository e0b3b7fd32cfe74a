/** What an invitation brings, `settings/referral`. */
export interface ReferralSettings {
  active: boolean;
  /** For the friend who signs up. */
  friendCashback: number;
  /** For the customer who invites. */
  referrerCashback: number;
  /** How many friends a customer gets it for. */
  cashbackCount: number;
  /** "flat" or absent: `referrerCashback`. Otherwise a part of the friend's first order. */
  referrerCashbackType?: string;
  referrerCashbackPercent?: number;
}
