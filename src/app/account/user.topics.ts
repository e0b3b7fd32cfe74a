import type { UserSubRole } from './user';

declare global {
  interface StoredValues {
    userName: string;
    /** The URL of the user's picture. */
    userPic: string;
    userSubRole: UserSubRole | '';
    /** Whether this user sees prices, in stores that show them only on request. */
    showPrices: boolean;
  }
}
