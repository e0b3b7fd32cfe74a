import type { UserRole } from '../core/session';

/** Why the store has ended a sign-in, as a label of the section AUTH_SERVICE. */
export type LogoutReason = 'account_is_gone' | 'admin_has_blocked_you' | 'signed_out_by_store';

declare global {
  interface BusTopics {
    'auth:roleOnAuthState': [role: UserRole];
    /** Without a reason, the person wants it. */
    'auth:logout': [reason?: LogoutReason];
    /** A reason has been told to the person. */
    'auth:logoutSuccess': [reason?: LogoutReason];
  }
}
