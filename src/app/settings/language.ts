import type { Timestamp } from 'firebase/firestore';

/** A language of the app's texts, `languages/{id}`. The id is the code of its label file. */
export interface Language {
  id: string;
  /** In the language itself. */
  langName: string;
  englishName: string;
  /** The store offers it. */
  isAdded: boolean;
  isDefault?: boolean;
  /** The store's own order, newest first. */
  sortedAt?: Timestamp;
}
