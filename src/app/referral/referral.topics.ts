import type { ReferralSettings } from './referral';

declare global {
  interface BusTopics {
    'referral:getReferralSettings': [];
    'referral:publishReferralSettings': [settings?: ReferralSettings];
    'referral:saveSettings': [settings: Partial<ReferralSettings>];
    'referral:saveSettingsSuccess': [];
  }
}
