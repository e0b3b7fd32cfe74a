import type { UserSubRole } from './user';

declare global {
  interface BusTopics {
    /** Somebody whom the store knows has signed in. */
    'user:userAlreadyExists': [uid: string];
  }
  interface StoredValues {
    userName: string;
    /** The address of the person's picture. */
    userPic: string;
    userSubRole: UserSubRole | '';
    /** Whether prices show to this person, for stores that ask. */
    showPrices: boolean;
  }
}
