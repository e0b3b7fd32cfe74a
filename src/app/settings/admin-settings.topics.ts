import type { AppLinks } from './store-settings';

declare global {
  interface StoredValues {
    /** The app's pages in the app stores, for sharing and rating the app. */
    appUrls: AppLinks;
  }
}
