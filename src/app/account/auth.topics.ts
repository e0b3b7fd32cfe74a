import type { UserRole } from '../core/session';

/** Why the server ended a session: a label of the section AUTH_SERVICE. */
export type LogoutReason = 'account_is_gone' | 'admin_has_blocked_you' | 'signed_out_by_store';

declare global {
  interface BusTopics {
    'auth:roleOnAuthState': [role: UserRole];
    /** `reason` is missing when users sign out themselves. */
    'auth:logout': [reason?: LogoutReason];
    /** Published after each sign-out. `reason` is set if the server ended the session; the user is shown it. */
    'auth:logoutSuccess': [reason?: LogoutReason];
  }
}
