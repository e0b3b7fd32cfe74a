import type { UserRole } from '../core/session';

declare global {
  interface BusTopics {
    'auth:checkUserStatus': [phoneNo: string];
    'auth:phoneAlreadyInUse': [mode?: string];
    'auth:newUser': [];

    'auth:login': [phoneNo: string];
    'auth:gotVerificationId': [];
    'auth:blockUserForTooManyOTP': [];
    'auth:sendotp': [otp: string];
    'auth:incorrectOTP': [message: string];

    'auth:fbLogin': [phoneNo: string];
    'auth:googleLogin': [phoneNo: string];
    'auth:appleLogin': [phoneNo: string];
    /** A sign-in ended without an account; the message is empty when the person broke it off. */
    'auth:signInFailure': [message: string];

    'auth:roleOnAuthState': [role: UserRole];
    'auth:logout': [];
    'auth:logoutSuccess': [];
  }
}
