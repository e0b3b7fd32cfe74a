import type { AppLinks } from './store-settings';

declare global {
  interface StoredValues {
    /** The app's listings, for sharing and rating it. */
    appUrls: AppLinks;
  }
}
