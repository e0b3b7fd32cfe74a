import type { UserPlace } from './vendor';

declare global {
  interface StoredValues {
    userPlace: UserPlace;
  }
}
