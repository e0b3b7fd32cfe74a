import type { MembershipSettings } from './membership';

declare global {
  interface BusTopics {
    'membership:getMembershipSettings': [];
    'membership:membershipSettings': [settings?: MembershipSettings];
    'membership:saveMembershipSettings': [settings: Partial<MembershipSettings>];
    'membership:membershipSettingsSaved': [];
  }
}
